import { Command, Program } from './Command.ts'
import type { RootState } from './RootState.ts'
import type { SubStateType } from './SubState.ts'

/** Yields the whole root state as the running program has it. */
export class GetRootState extends Command<RootState> {}

/** Yields one sub-state. */
export class GetState<State extends object> extends Program<State> {
  constructor(type: SubStateType<State>) {
    super(new GetRootState().map((root) => root.get(type)))
  }
}

/** Yields two sub-states of one and the same root state. */
export class GetState2<First extends object, Second extends object> extends Program<
  readonly [First, Second]
> {
  constructor(first: SubStateType<First>, second: SubStateType<Second>) {
    super(new GetRootState().map((root) => [root.get(first), root.get(second)]))
  }
}

/** Makes the undoable sub-states of the running program the last committed ones. */
export class CommitState extends Command {}

/** Runs `command`; when it fails, what it did is dropped and the command made of its error runs instead. */
export class AttemptCommand<Value> extends Command<Value> {
  readonly command: Command<Value>
  readonly onError: (error: Error) => Command<Value>

  constructor(command: Command<Value>, onError: (error: Error) => Command<Value>) {
    super()
    this.command = command
    this.onError = onError
  }
}

/** Fails the running program. */
export class Raise extends Command<never> {
  readonly error: Error

  constructor(error: Error) {
    super()
    this.error = error
  }
}
