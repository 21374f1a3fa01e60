import { ServiceNotAvailableException } from '@quavella/qapirequest/ApiException'
import { NotYetAvailableException, OfflineException } from '@quavella/qapirequest/RemoteException'
import type { TaskResult } from '@quavella/qutils/OrchestratorTask'
import { ForeverTaskRetry, simpleBackoff, type TaskRetry } from '@quavella/qutils/TaskRetry'

const maxRetries = 30
const ordinaryDelay = 100
const [firstOfflineDelay, maxOfflineDelay] = [500, 5000]

/** Ends a download at once: the service has nothing else to give, until somebody changes that. */
export class LostException extends Error {
  override readonly name = 'LostException'
}

/**
 * Retries a download: quickly after an ordinary failure, and after longer and longer waits while somebody else's
 * content is still on its way to the service. Without a connection it waits for one, however long that takes: songs
 * have hundreds of downloads, and none of them is lost.
 */
class NotYetAvailableRetry implements TaskRetry {
  private readonly maxNotAvailableDelay: number
  private readonly notAvailableDelay: number
  private readonly attempt: number
  private readonly isNotAvailable: boolean

  constructor(
    maxNotAvailableDelay: number,
    notAvailableDelay = Math.trunc(maxNotAvailableDelay / 10),
    attempt = 1,
    isNotAvailable = false,
  ) {
    this.maxNotAvailableDelay = maxNotAvailableDelay
    this.notAvailableDelay = notAvailableDelay
    this.attempt = attempt
    this.isNotAvailable = isNotAvailable
  }

  get delay(): number {
    return this.isNotAvailable ? this.notAvailableDelay : ordinaryDelay
  }

  get next(): NotYetAvailableRetry {
    const { maxNotAvailableDelay: max, notAvailableDelay, isNotAvailable } = this
    const delay = isNotAvailable ? simpleBackoff(notAvailableDelay, max) : notAvailableDelay
    return new NotYetAvailableRetry(max, delay, this.attempt + 1)
  }

  retryFor(result: TaskResult<unknown>): TaskRetry | undefined {
    if (result.kind !== 'failed') return undefined
    if (isUnreachable(result.error)) return new OfflineRetry(this)
    if (this.attempt > maxRetries || result.error instanceof LostException) return undefined
    const isNotAvailable = result.error instanceof NotYetAvailableException
    return new NotYetAvailableRetry(
      this.maxNotAvailableDelay,
      this.notAvailableDelay,
      this.attempt,
      isNotAvailable,
    )
  }
}

/** The attempts made without a connection don't count. */
class OfflineRetry implements TaskRetry {
  private readonly online: NotYetAvailableRetry
  readonly delay: number

  constructor(online: NotYetAvailableRetry, delay = firstOfflineDelay) {
    this.online = online
    this.delay = delay
  }

  get next(): OfflineRetry {
    return new OfflineRetry(this.online, simpleBackoff(this.delay, maxOfflineDelay))
  }

  retryFor(result: TaskResult<unknown>): TaskRetry | undefined {
    return result.kind === 'failed' && isUnreachable(result.error) ? this : this.online.retryFor(result)
  }
}

const isUnreachable = (error: unknown): boolean =>
  error instanceof OfflineException || error instanceof ServiceNotAvailableException

/** How often and after which waits the transfers of one kind of resource are tried again. */
interface ResourceRetryConfig {
  readonly download: TaskRetry
  readonly upload: TaskRetry
}

/** What a user has made is sent until it is there. */
const upload = new ForeverTaskRetry({ delay: 500, maxDelay: 10_000 })

export const audioDataRetry: ResourceRetryConfig = { download: new NotYetAvailableRetry(10_000), upload }
export const keyMapRetry: ResourceRetryConfig = { download: new NotYetAvailableRetry(3000), upload }
export const transcriptRetry: ResourceRetryConfig = { download: new NotYetAvailableRetry(3000), upload }
export const noteDataRetry: ResourceRetryConfig = { download: new NotYetAvailableRetry(1000), upload }
