import { Log } from '@quavella/qlogger/Log'
import { partition } from './iterables.ts'
import type { OrchestratorTask, TaskResult } from './OrchestratorTask.ts'
import { type EnqueueTaskPolicy, RunnableTask, type RunOptions, type TaskMetadata } from './RunnableTask.ts'
import { Sequencer } from './Sequencer.ts'
import type { TaskRetry } from './TaskRetry.ts'

type Test = (attempt: RunnableTask) => boolean

/** Runs identified tasks, a limited number at once while the others wait in order; retries and aborts them. */
export class TaskOrchestrator {
  private readonly limit: number
  private readonly ifAlreadyInProgress: EnqueueTaskPolicy
  /** Requests are handled in their order; those behind an abort wait until the aborted tasks have ended. */
  private readonly requests = new Sequencer()
  /** High priority first, each priority in order of arrival. */
  private waiting: RunnableTask[] = []
  private readonly running = new Map<string, RunnableTask>()
  private readonly retries = new Map<RunnableTask, ReturnType<typeof setTimeout>>()
  private stopped = false

  constructor(
    limit: number,
    { ifAlreadyInProgress = 'enqueue' }: { ifAlreadyInProgress?: EnqueueTaskPolicy } = {},
  ) {
    this.limit = limit
    this.ifAlreadyInProgress = ifAlreadyInProgress
  }

  /**
   * Gives the task's value, or its error once no retry follows. An aborted task fails with
   * `TaskAbortedException`; one that was refused, replaced or stopped gives nothing.
   */
  run<Value>(task: OrchestratorTask<Value>, options: RunOptions<Value> = {}): Promise<Value | undefined> {
    const attempt = new RunnableTask(task, options)
    this.submit(attempt)
    return attempt.answer.promise as Promise<Value | undefined>
  }

  /** Whether a task with the id was running or waiting for its turn. */
  abort(id: string): Promise<boolean> {
    return this.request(() => this.abortWhere(({ task }) => task.id === id).length > 0)
  }

  /**
   * Aborts the tasks of one project; completes when those that ran have ended.
   * @public For whoever closes a project for good.
   */
  abortByTag(project: string): Promise<void> {
    return this.request(() => allEnded(this.abortWhere(({ metadata }) => metadata.tags.project === project)))
  }

  /**
   * Completes when the tasks that ran have ended.
   * @public For whoever starts anew with the same orchestrator.
   */
  abortAll(): Promise<void> {
    return this.request(() => allEnded(this.abortWhere(() => true, { throwIfWaiting: true })))
  }

  /** Aborts everything for good; completes when the tasks that ran have ended. */
  async stop(): Promise<void> {
    const aborted = await this.requests.run(() => {
      this.stopped = true
      const aborted = this.abortWhere(() => true, { throwIfRunning: false })
      this.running.clear()
      return aborted
    })
    await allEnded(aborted)
  }

  isTaskQueued(id: string): boolean {
    return this.waiting.some(({ task }) => task.id === id)
  }

  isTaskRunning(id: string): boolean {
    return this.running.has(id)
  }

  /**
   * Of the task that runs, waits for its turn or waits for a retry.
   * @public For screens that show what is being done.
   */
  taskMetadata(id: string): TaskMetadata | undefined {
    const hasId: Test = ({ task }) => task.id === id
    const attempt =
      this.running.get(id) ?? this.waiting.findLast(hasId) ?? [...this.retries.keys()].find(hasId)
    return attempt?.metadata
  }

  private request<Value>(handle: () => Value | Promise<Value>): Promise<Value> {
    if (this.stopped) return Promise.reject(new Error('The task orchestrator has been stopped'))
    return this.requests.run(handle)
  }

  private submit(attempt: RunnableTask): void {
    this.requests.run(() => this.enqueue(attempt))
  }

  private enqueue(attempt: RunnableTask): void {
    if (this.stopped) attempt.answer.resolve(undefined)
    else if (!this.makeRoom(attempt)) this.drop(attempt)
    else {
      const overtaken =
        attempt.metadata.priority === 'high'
          ? this.waiting.findIndex(({ metadata }) => metadata.priority === 'normal')
          : -1
      this.waiting.splice(overtaken < 0 ? this.waiting.length : overtaken, 0, attempt)
      this.startWaiting()
    }
  }

  /** Deals with earlier tasks of the same id as the policies say; false when the new one has to go. */
  private makeRoom({ task: { id }, options: { ifAlreadyInQueue = 'ignore' } }: RunnableTask): boolean {
    const hasId: Test = ({ task }) => task.id === id
    if (this.isTaskRunning(id)) {
      if (this.ifAlreadyInProgress === 'ignore') return false
      if (this.ifAlreadyInProgress === 'replace') this.abortWhere(hasId, { throwIfRunning: false })
    }
    if (this.isTaskQueued(id)) {
      if (ifAlreadyInQueue === 'ignore') return false
      if (ifAlreadyInQueue === 'replace') this.dropWaiting(hasId)
    }
    return true
  }

  private startWaiting(): void {
    while (this.running.size < this.limit) {
      const attempt = this.findNext()
      if (!attempt) return
      this.waiting.splice(this.waiting.indexOf(attempt), 1)
      this.running.set(attempt.task.id, attempt)
      attempt.ended = this.execute(attempt)
    }
  }

  private findNext(): RunnableTask | undefined {
    let next: RunnableTask | undefined
    for (const attempt of this.waiting) {
      if (this.isTaskRunning(attempt.task.id)) continue
      if (next && attempt.metadata.priority !== next.metadata.priority) break
      if (!next || attempt.rank < next.rank) next = attempt
    }
    return next
  }

  private async execute(attempt: RunnableTask): Promise<void> {
    const result = await attempt.run()
    this.running.delete(attempt.task.id)
    this.startWaiting()
    this.deliver(attempt, result)
  }

  private async deliver(attempt: RunnableTask, result: TaskResult<unknown>): Promise<void> {
    const retry = attempt.options.retry?.retryFor(result)
    if (retry) this.retryLater(attempt, retry)
    else attempt.complete(result)
    try {
      await attempt.options.afterTask?.(result, retry)
    } catch (error) {
      if (result.kind === 'completed') return this.deliver(attempt, { kind: 'failed', error })
      Log.error(`Could not report the end of task ${attempt.task.id}`, error)
    }
  }

  private retryLater({ task, options, answer }: RunnableTask, retry: TaskRetry): void {
    const next = new RunnableTask(task, { ...options, ifAlreadyInQueue: 'ignore', retry: retry.next }, answer)
    const timer = setTimeout(() => {
      this.retries.delete(next)
      this.submit(next)
    }, retry.delay)
    this.retries.set(next, timer)
  }

  /** Drops what waits, a retry too, and asks what runs to end. Gives both, without the retries. */
  private abortWhere(matches: Test, { throwIfRunning = true, throwIfWaiting = false } = {}): RunnableTask[] {
    const dropped = this.dropWaiting(matches, throwIfWaiting)
    for (const [attempt, timer] of this.retries) {
      if (!matches(attempt)) continue
      clearTimeout(timer)
      this.retries.delete(attempt)
      this.drop(attempt, true)
    }
    const asked = [...this.running.values()].filter(matches)
    for (const attempt of asked) attempt.abort(throwIfRunning)
    return [...dropped, ...asked]
  }

  private dropWaiting(matches: Test, throwAbortException = false): RunnableTask[] {
    const [dropped, kept] = partition(this.waiting, matches)
    this.waiting = kept
    for (const attempt of dropped) this.drop(attempt, throwAbortException)
    return dropped
  }

  private drop(attempt: RunnableTask, throwAbortException = false): void {
    this.deliver(attempt, { kind: 'aborted', throwAbortException })
  }
}

const allEnded = async (attempts: RunnableTask[]): Promise<void> => {
  await Promise.all(attempts.map((attempt) => attempt.ended))
}
