export interface OrchestratorTask<Value> {
  /** Tasks with one id are the same work: they never run at the same time. */
  readonly id: string
  /** "project" names the project that the task belongs to. */
  readonly tags?: TaskTags
  /** Calls `checkAbort` between its steps; that throws once the task has been asked to abort. */
  run(checkAbort: () => void): Value | PromiseLike<Value>
  /** Cancels work in flight; called each time the running task is asked to abort. */
  onAbort?(): unknown
}

export type TaskTags = Readonly<Record<string, string>>

/** How one attempt of a task ended. */
export type TaskResult<Value> = TaskCompleted<Value> | TaskFailed | TaskAborted

interface TaskCompleted<Value> {
  readonly kind: 'completed'
  readonly value: Value
}

interface TaskFailed {
  readonly kind: 'failed'
  readonly error: unknown
}

interface TaskAborted {
  readonly kind: 'aborted'
  /** Whether the caller receives a `TaskAbortedException`, or else nothing. */
  readonly throwAbortException: boolean
}

export class TaskAbortedException extends Error {
  override readonly name = 'TaskAbortedException'
}
