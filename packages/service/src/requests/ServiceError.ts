import { finished } from 'node:stream/promises'
import { type ErrorBody, type ErrorName, errorStatus } from '@quavella/qv_api_client/contract/errors'
import type { FastifyError, FastifyReply, FastifyRequest } from 'fastify'

/** What is wrong with each field of a request. */
export type FieldErrors = Readonly<Record<string, readonly string[]>>

/** A refusal that clients know by its name. */
export class ServiceError extends Error {
  override readonly name: ErrorName
  readonly errors?: FieldErrors

  constructor(name: Exclude<ErrorName, 'ApiValidationException'>, message: string)
  constructor(name: 'ApiValidationException', message: string, errors: FieldErrors)
  constructor(name: ErrorName, message: string, errors?: FieldErrors) {
    super(message)
    this.name = name
    if (errors) this.errors = errors
  }
}

/** What was looked for, or a refusal that says what there isn't. */
export function found<Value>(value: Value, message: string): NonNullable<Value> {
  if (value !== undefined && value !== null) return value
  throw new ServiceError('NotFoundException', message)
}

/** Milliseconds. */
const longestRest = 10_000

interface Failure {
  readonly status: number
  readonly body: ErrorBody
}

/** Clients repeat a request after an error without a name, so only failures of the service itself have none. */
export function describeError(error: FastifyError | ServiceError, request: FastifyRequest): Failure {
  if (error instanceof ServiceError) {
    const { name, message, errors } = error
    return { status: errorStatus[name], body: { name, message, ...(errors && { errors }) } }
  }
  if (error.statusCode !== undefined && error.statusCode < 500) {
    return { status: 400, body: { name: 'BadRequestException', message: error.message } }
  }
  if (isBrokenOff(error)) {
    return { status: 400, body: { name: 'BadRequestException', message: 'The request was broken off.' } }
  }
  if (isDiskFull(error)) {
    console.error(`${request.method} ${request.routeOptions.url} failed: the disk is full.`)
    return { status: 503, body: { message: noSpace } }
  }
  // The address may hold secrets, the route does not.
  const trace = error.stack?.replaceAll(/\s*\n\s*/g, ' ')
  console.error(`${request.method} ${request.routeOptions.url} failed: ${trace}`)
  return { status: 500, body: { message: 'The service failed.' } }
}

/** Browsers look at an answer only once they have sent everything, so the rest of a refused request is read first. */
export async function sendError(
  error: FastifyError | ServiceError,
  request: FastifyRequest,
  reply: FastifyReply,
) {
  const { status, body } = describeError(error, request)
  const { raw } = request
  if (raw.complete === false) {
    await finished(raw.resume(), { signal: AbortSignal.timeout(longestRest) }).catch(() => {})
    reply.header('Connection', 'close')
  }
  return reply.code(status).send(body)
}

export const noSpace = 'The service has no space left.'

/** Whether the client has gone in the middle of its request. Nobody reads the answer. */
const isBrokenOff = ({ code }: { code?: string }): boolean =>
  code === 'ECONNRESET' || code === 'ERR_STREAM_PREMATURE_CLOSE'

/** The error code of SQLite for a full disk. */
const full = 13

export const isDiskFull = ({ code, errcode }: { code?: string; errcode?: number }): boolean =>
  code === 'ENOSPC' || code === 'EDQUOT' || errcode === full
