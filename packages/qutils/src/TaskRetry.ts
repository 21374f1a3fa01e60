import type { TaskResult } from './OrchestratorTask.ts'

/** Says whether and when a task runs again. All delays are whole milliseconds. */
export interface TaskRetry {
  readonly delay: number
  /** The policy for the retry after this one. */
  readonly next: TaskRetry
  /** The policy to retry with after an attempt that ended so, if it is to be retried. */
  retryFor(result: TaskResult<unknown>): TaskRetry | undefined
}

/** For whatever goes on until it succeeds. */
export const persistence = { delay: 500, maxDelay: 30_000 }

/** Retries a failed task a number of times, each time after a longer delay. */
export class DefaultTaskRetry implements TaskRetry {
  readonly delay: number
  readonly maxDelay: number
  readonly maxRetries: number
  /** The number of the retry that this policy stands for. */
  readonly attempt: number

  constructor({ delay = 100, maxDelay = 10_000, maxRetries = 3, attempt = 1 } = {}) {
    this.delay = delay
    this.maxDelay = maxDelay
    this.maxRetries = maxRetries
    this.attempt = attempt
  }

  get next(): DefaultTaskRetry {
    const delay = simpleBackoff(this.delay, this.maxDelay)
    return new DefaultTaskRetry({ ...this, delay, attempt: this.attempt + 1 })
  }

  retryFor(result: TaskResult<unknown>): TaskRetry | undefined {
    return result.kind === 'failed' && this.attempt <= this.maxRetries ? this : undefined
  }
}

/** @public For work that somebody else repeats. */
export class NoTaskRetry extends DefaultTaskRetry {
  constructor() {
    super({ maxRetries: 0 })
  }
}

export class ForeverTaskRetry extends DefaultTaskRetry {
  constructor({ delay, maxDelay }: { delay: number; maxDelay: number }) {
    super({ delay, maxDelay, maxRetries: Number.POSITIVE_INFINITY })
  }
}

/** Half as long again, at most `maxDelay` where that is above zero. */
export function simpleBackoff(delay: number, maxDelay: number): number {
  const longer = Math.trunc(delay * 1.5)
  return maxDelay > 0 ? Math.min(longer, maxDelay) : longer
}
