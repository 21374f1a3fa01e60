import type { HttpRequest } from './HttpRequest.ts'

export interface FailureDetails {
  readonly message: string
  readonly uri: string
  /** 0 when no answer came. */
  readonly statusCode: number
}

/** What was sent and answered, kept when the failure's body did not explain it. */
export interface FailedCall {
  readonly request: HttpRequest
  readonly responseHeaders: Headers
}

/** A failure that the service answered. */
export class ApiException extends Error {
  override readonly name: string
  readonly uri: string
  readonly statusCode: number
  readonly call: FailedCall | undefined

  constructor({ message, uri, statusCode }: FailureDetails, call?: FailedCall) {
    super(message)
    this.name = new.target.name
    this.uri = uri
    this.statusCode = statusCode
    this.call = call
  }

  override toString(): string {
    const { call } = this
    return `${this.name} ${this.statusCode} at ${this.uri}: ${this.message}
--> Request Headers: ${describeHeaders(call?.request.headers)}
--> Request Data: ${describeBody(call?.request.body)}
-->Response Headers: ${describeHeaders(call?.responseHeaders)}`
  }
}

export class NotFoundException extends ApiException {}
export class BadRequestException extends ApiException {}
export class LoginRequiredException extends ApiException {}
export class AccessDeniedException extends ApiException {}
export class ConflictException extends ApiException {}
export class RateLimitException extends ApiException {}
export class ServiceNotAvailableException extends ApiException {}
export class PrivacyException extends ApiException {}
export class QuotaException extends ApiException {}
export class ModifiedException extends ApiException {}
export class AlreadyMemberException extends ApiException {}
export class AlreadyInvitedException extends ApiException {}
export class NonActivatedAccountAccessDeniedException extends ApiException {}
/** The address of a sign-up already has an account, which its password would link. */
export class AccountMergeException extends ConflictException {}

export class ApiValidationException extends ApiException {
  /** The messages for each refused field. */
  readonly errors: Readonly<Record<string, readonly string[]>>

  constructor(details: FailureDetails, errors: Readonly<Record<string, readonly string[]>>) {
    super(details)
    this.errors = errors
  }
}

/** Whether the service has said no. Without an answer from it nobody knows whether what was asked for is right. */
export const isRefusal = (error: unknown): error is ApiException =>
  error instanceof ApiException && !(error instanceof ServiceNotAvailableException)

const credentials = /^(cookie|set-cookie|x-authtoken|x-project-access-token|.*authorization)$/

function describeHeaders(headers: Headers | undefined): string {
  if (!headers) return 'null'
  const lines = [...headers].map(([name, value]) => `${name}: ${credentials.test(name) ? '***' : value}`)
  return `{${lines.join(', ')}}`
}

const secretMember = /("\w*(?:password|token)"\s*:\s*)"(?:[^"\\]|\\.)*"/gi

const describeBody = (body: HttpRequest['body']): string =>
  typeof body === 'string' ? body.replace(secretMember, '$1"***"') : String(body ?? null)
