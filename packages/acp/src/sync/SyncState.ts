import { ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'

interface LoadFailure {
  readonly projectId: string
  readonly error: unknown
}

export class SyncState extends data<{
  /** The project that could not be opened last. Performing `LoadProject` again tries again. */
  loadFailure?: LoadFailure | undefined
}>(SubState) {
  static readonly empty = new SyncState({})
}

export class SetLoadFailure extends ValueCommand<LoadFailure | undefined> {}

export const syncInterpreter = new Interpreter(RootState.lens(SyncState)).on(
  SetLoadFailure,
  ({ value: loadFailure }, run) => run.setSlice(new SyncState({ loadFailure })),
)
