import type { FastifyInstance } from 'fastify'

/** Gives routes whatever is sent to them as it comes, instead of reading it into memory. */
export function readStreams(service: FastifyInstance) {
  service.removeAllContentTypeParsers()
  service.addContentTypeParser('*', (_, body, done) => done(null, body))
}
