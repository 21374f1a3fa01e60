import { Log } from '@quavella/qlogger/Log'
import { persistence, simpleBackoff } from '@quavella/qutils/TaskRetry'
import { NotYetAvailableException, RemoteLimboException } from './RemoteException.ts'

/** Says whether and when a failed request is sent again. */
export interface Retry {
  /** The wait before the next attempt, in milliseconds, and the policy after that one; nothing ends the request. */
  iterate(failure: unknown, idempotent: boolean): { delay: number; retry: Retry } | undefined
}

/** What may have reached the service is repeated only where that does no harm. */
const isRetryable = (failure: unknown, idempotent: boolean): boolean =>
  failure instanceof NotYetAvailableException || (idempotent && failure instanceof RemoteLimboException)

/** Three attempts: at once after a lost answer, after ten seconds while the resource is being made. */
export class DefaultRetry implements Retry {
  readonly attempt: number

  constructor(attempt = 1) {
    this.attempt = attempt
  }

  iterate(failure: unknown, idempotent: boolean) {
    if (this.attempt >= 3 || !isRetryable(failure, idempotent)) return undefined
    const isBeingMade = failure instanceof NotYetAvailableException
    if (isBeingMade) Log.debug('Resource not yet available, sleeping for 10 seconds')
    return { delay: isBeingMade ? 10_000 : 0, retry: new DefaultRetry(this.attempt + 1) }
  }
}

/** Goes on until an answer comes, each time after a longer wait. */
export class ForeverRetry implements Retry {
  readonly delay: number
  readonly maxDelay: number

  constructor(delays: Partial<typeof persistence> = {}) {
    const { delay, maxDelay } = { ...persistence, ...delays }
    this.delay = delay
    this.maxDelay = maxDelay
  }

  iterate(failure: unknown, idempotent: boolean) {
    if (!isRetryable(failure, idempotent)) return undefined
    const { delay, maxDelay } = this
    return { delay, retry: new ForeverRetry({ delay: simpleBackoff(delay, maxDelay), maxDelay }) }
  }
}

export class NoRetry implements Retry {
  iterate(): undefined {}
}
