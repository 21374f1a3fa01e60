import type { FastifyError, FastifyReply, FastifyRequest } from 'fastify'

const statuses = {
  BadRequestException: 400,
  NotFoundException: 404,
}

/** A refusal that clients know by its name. */
export class ServiceError extends Error {
  override readonly name: keyof typeof statuses

  constructor(name: keyof typeof statuses, message: string) {
    super(message)
    this.name = name
  }
}

/** Clients repeat a request after an error without a name, so only failures of the service itself have none. */
export function sendError(error: FastifyError | ServiceError, request: FastifyRequest, reply: FastifyReply) {
  if (error instanceof ServiceError) {
    return reply.code(statuses[error.name]).send({ name: error.name, message: error.message })
  }
  if (error.statusCode !== undefined && error.statusCode < 500) {
    return reply.code(400).send({ name: 'BadRequestException', message: error.message })
  }
  // The query may hold secrets.
  console.error(`${request.method} ${request.url.split('?')[0]} failed:`, error)
  return reply.code(500).send({ message: 'The service failed.' })
}
