import type { FastifyInstance, FastifyRequest } from 'fastify'
import { ServiceError } from './ServiceError.ts'

/** Lets routes read forms in parts, such as those with files, which come as `Blob`s. */
export function readForms(service: FastifyInstance) {
  service.addContentTypeParser('multipart/form-data', { parseAs: 'buffer' }, readForm)
}

async function readForm({ headers }: FastifyRequest, body: Buffer) {
  const type = { 'content-type': headers['content-type'] ?? '' }
  try {
    return Object.fromEntries(await new Response(new Uint8Array(body), { headers: type }).formData())
  } catch {
    throw new ServiceError('BadRequestException', 'The form cannot be read.')
  }
}
