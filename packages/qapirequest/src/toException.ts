/*
 * Turns a failed answer into the error that callers see. The body is tried first: if it is JSON
 * with a `name`, that name picks the class. A body without a name, or with one that is not known
 * here, leaves the choice to the status. There, gateway statuses mean that the service was not
 * reached, some others have a class of their own, and whatever remains ends as
 * `RemoteLimboException`.
 */
import { list, object, text } from '@quavella/qutils/codecs'
import type { Json, JsonObject } from '@quavella/qutils/json'
import * as api from './ApiException.ts'
import type { HttpRequest } from './HttpRequest.ts'
import {
  NotYetAvailableException,
  OfflineException,
  type RemoteException,
  RemoteLimboException,
} from './RemoteException.ts'

type ExceptionClass = new (details: api.FailureDetails) => api.ApiException | RemoteException

/** The failures that an answer's body can name. */
const byName = new Map<unknown, ExceptionClass>(
  Object.entries({
    ApiException: api.ApiException,
    AccessDeniedException: api.AccessDeniedException,
    LoginRequiredException: api.LoginRequiredException,
    NotFoundException: api.NotFoundException,
    ConflictException: api.ConflictException,
    NotYetAvailableException,
    NonActivatedAccountAccessDeniedException: api.NonActivatedAccountAccessDeniedException,
    ModifiedException: api.ModifiedException,
    AlreadyMemberException: api.AlreadyMemberException,
    AlreadyInvitedException: api.AlreadyInvitedException,
    AccountMergeException: api.AccountMergeException,
    QuotaException: api.QuotaException,
    PrivacyException: api.PrivacyException,
    RateLimitException: api.RateLimitException,
    ServiceNotAvailableException: api.ServiceNotAvailableException,
  }),
)

/** Proxies answer so for a service that they don't reach. */
const unreachable = new Set([502, 503, 504])

const byStatus = new Map<number, typeof api.ApiException>([
  [400, api.BadRequestException],
  [401, api.LoginRequiredException],
  [403, api.AccessDeniedException],
  [404, api.NotFoundException],
  [409, api.ConflictException],
  [429, api.RateLimitException],
])

/** The failure that an answer stands for: the one its body names, or else that of its status. */
export function toException(request: HttpRequest, response: Response, body: string): Error {
  // The raw body is the message unless the body names an error; then its own `message` takes that
  // place below.
  const details = { uri: request.url, statusCode: response.status, message: body }
  const named = readNamedError(body)
  if (!named) return fromStatus(details, { request, responseHeaders: response.headers })

  const { name, message, errors } = named
  if (name === 'ApiValidationException') {
    const messages = Object.entries(object.read(errors)).map(([field, texts]) => [
      field,
      list(text).read(texts),
    ])
    return new api.ApiValidationException(
      { ...details, message: text.read(message) },
      Object.fromEntries(messages),
    )
  }
  // A `message` that is no text becomes empty, so the raw JSON does not end up as the message.
  const explained = { ...details, message: typeof message === 'string' ? message : '' }
  const Exception = byName.get(name)
  // A name missing from the map still keeps its message: `{"name":"Foo","message":"gone"}` with
  // status 404 gives a `NotFoundException` that says "gone".
  return Exception ? new Exception(explained) : fromStatus(explained)
}

function fromStatus(details: api.FailureDetails, call?: api.FailedCall): Error {
  if (unreachable.has(details.statusCode)) return new OfflineException(details)
  const Exception = byStatus.get(details.statusCode)
  return Exception ? new Exception(details, call) : new RemoteLimboException(details)
}

/**
 * `JSON.parse` also accepts `null`, numbers and texts. As `typeof null` is 'object' too, the truth
 * test must come before `in`, which throws on `null`.
 */
function readNamedError(body: string): JsonObject | undefined {
  try {
    const error: Json = JSON.parse(body)
    if (error && typeof error === 'object' && 'name' in error && typeof error.name === 'string') return error
  } catch {
    // Proxies and crashed services answer with pages.
  }
  return undefined
}
