/*
 * Joins the initial state of the timeline and the interpreter of its commands into one slice.
 */
import { Slice } from '@quavella/freedux/Slice'
import { CompositionAreaState, compositionAreaInterpreter } from './CompositionAreaState.ts'

export class CompositionAreaSlice extends Slice {
  override readonly subStates = [CompositionAreaState.empty]
  override readonly interpreters = [compositionAreaInterpreter]
}
