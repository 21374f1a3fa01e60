import { Logger } from '@quavella/qlogger/Logger'

type Extras = Readonly<Record<string, string | number>>

/** Takes what the app tells about its use, and about what went wrong. */
export interface Tracker {
  event(category: string, action: string, data: Extras): void
  /** For those who mend the app. */
  warning(message: string, attributes: Readonly<Record<string, string>>): void
}

/** Tells how content gets to the service. */
export class TrackingHelper {
  private readonly logger: Logger
  private readonly tracker: Tracker | undefined

  constructor(name: string, tracker: Tracker | undefined) {
    this.logger = new Logger(name, { scope: 'ACP' })
    this.tracker = tracker
  }

  trackSaveResourceSuccess(message: string, extras: Extras): void {
    this.logger.debug(message)
    this.tracker?.event('Save resource', message, extras)
  }

  trackSaveResourceError(message: string, error: unknown, extras: Extras): void {
    this.logger.warn(message, error)
    const texts = Object.entries({ ...extras, error: String(error) }).map(([name, value]) => [
      name,
      `${value}`,
    ])
    this.tracker?.warning(message, Object.fromEntries(texts))
    this.tracker?.event('Save resource', message, extras)
  }
}
