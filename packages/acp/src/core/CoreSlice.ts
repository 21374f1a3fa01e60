/*
 * Lets a program read the whole state: the interpreter stands on the root lens, so its slice is
 * the root state itself.
 */
import { Interpreter, rootLens } from '@quavella/freedux/Interpreter'
import { GetRootState } from '@quavella/freedux/meta_commands'
import { Slice } from '@quavella/freedux/Slice'

/** Answers what every program may ask. */
export class CoreSlice extends Slice {
  override readonly interpreters = [new Interpreter(rootLens).on(GetRootState, (_, run) => run.getSlice())]
}
