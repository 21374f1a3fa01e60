import type { FailureDetails } from './ApiException.ts'

/** A failure whose effect on the service is unknown, or that is worth repeating. */
export class RemoteException extends Error {
  override readonly name: string
  readonly uri: string
  readonly statusCode: number

  constructor({ message, uri, statusCode }: FailureDetails, options?: ErrorOptions) {
    super(message, options)
    this.name = new.target.name
    this.uri = uri
    this.statusCode = statusCode
  }

  override toString(): string {
    return `${this.name} ${this.statusCode} at ${this.uri}: ${this.message}`
  }
}

/** Whether the service acted on the request is unknown. */
export class RemoteLimboException extends RemoteException {}
/** No answer of the service came, but perhaps one of something on the way to it. */
export class OfflineException extends RemoteLimboException {}
/** Will go away by itself. */
export class RemoteRetryableException extends RemoteException {}
/** The service has not produced the resource yet. */
export class NotYetAvailableException extends RemoteRetryableException {}

export class CanceledError extends Error {
  override readonly name = 'CanceledError'

  constructor(message = 'xhr') {
    super(message)
  }

  override toString(): string {
    return `CanceledError ${this.message}`
  }
}
