/*
 * Joins the studio's initial state and its command interpreter into one slice.
 */
import { Slice } from '@quavella/freedux/Slice'
import { StudioState, studioInterpreter } from './StudioState.ts'

export class StudioSlice extends Slice {
  override readonly subStates = [StudioState.empty]
  override readonly interpreters = [studioInterpreter]
}
