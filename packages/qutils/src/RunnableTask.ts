import { Log } from '@quavella/qlogger/Log'
import {
  type OrchestratorTask,
  TaskAbortedException,
  type TaskResult,
  type TaskTags,
} from './OrchestratorTask.ts'
import type { TaskRetry } from './TaskRetry.ts'

type TaskPriority = 'normal' | 'high'

/** What becomes of a task whose id is already there: it is dropped, takes the other's place, or waits its turn. */
export type EnqueueTaskPolicy = 'ignore' | 'replace' | 'enqueue'

export interface TaskMetadata {
  readonly priority: TaskPriority
  readonly tags: TaskTags
}

export interface RunOptions<Value> {
  readonly priority?: TaskPriority
  /** Of the tasks that wait with one priority, the lowest begins first. It may change meanwhile. */
  readonly rank?: () => number
  readonly ifAlreadyInQueue?: EnqueueTaskPolicy
  readonly retry?: TaskRetry
  /**
   * Called after every attempt, with the retry that follows, if any.
   * When it fails after a completed attempt, that attempt counts as failed.
   */
  afterTask?(result: TaskResult<Value>, retry: TaskRetry | undefined): unknown
}

/** One attempt of a task, from its submission to its end. */
export class RunnableTask {
  readonly task: OrchestratorTask<unknown>
  readonly options: RunOptions<unknown>
  readonly metadata: TaskMetadata
  /** What the caller of the orchestrator receives; all attempts of a task share it. */
  readonly answer: PromiseWithResolvers<unknown>
  /** Settles when the attempt, once started, has ended. */
  ended: Promise<void> | undefined
  private aborted = false
  private throwAbortException = true

  constructor(
    task: OrchestratorTask<unknown>,
    options: RunOptions<unknown>,
    answer = Promise.withResolvers<unknown>(),
  ) {
    this.task = task
    this.options = options
    this.answer = answer
    this.metadata = { priority: options.priority ?? 'normal', tags: { ...task.tags } }
  }

  get rank(): number {
    return this.options.rank?.() ?? 0
  }

  async run(): Promise<TaskResult<unknown>> {
    try {
      const value = await this.task.run(() => {
        if (this.aborted) throw new TaskAbortedException()
      })
      return { kind: 'completed', value }
    } catch (error) {
      return error instanceof TaskAbortedException
        ? { kind: 'aborted', throwAbortException: this.throwAbortException }
        : { kind: 'failed', error }
    }
  }

  /** Asks the running task to end. */
  async abort(throwAbortException: boolean): Promise<void> {
    this.aborted = true
    this.throwAbortException = throwAbortException
    try {
      await this.task.onAbort?.()
    } catch (error) {
      Log.warn(`Could not cancel the work of task ${this.task.id}`, error)
    }
  }

  complete(result: TaskResult<unknown>): void {
    if (result.kind === 'completed') this.answer.resolve(result.value)
    else if (result.kind === 'failed') this.answer.reject(result.error)
    else if (result.throwAbortException) this.answer.reject(new TaskAbortedException())
    else this.answer.resolve(undefined)
  }
}
