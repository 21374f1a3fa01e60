import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { ServiceError } from '../requests/ServiceError.ts'

/** Bytes. Apps send no edit and no notes that come near it. */
export const longestText = 8_000_000
/** Bytes of shorter ones don't count. */
const short = 100_000
/** Bytes that a user's texts may have together, on their way here and back: more than an app ever sends or asks for. */
const most = 64_000_000

/** Nobody fills the memory by sending or asking for many long texts at once, or by never taking the answers. */
export function limitTexts(service: FastifyInstance) {
  const held = new Map<number | undefined, number>()
  const hold = ({ session }: FastifyRequest, { raw }: FastifyReply, bytes: number) => {
    if (bytes < short) return
    const userId = session?.user?.id
    const add = (change: number) => held.set(userId, (held.get(userId) ?? 0) + change)
    if ((held.get(userId) ?? 0) + bytes > most) {
      throw new ServiceError('AccessDeniedException', 'These are too many long texts at once.')
    }
    add(bytes)
    raw.once('close', () => add(-bytes))
  }
  service.addHook('onRequest', async (request, reply) => {
    const { headers, routeOptions } = request
    const { bodyLimit = 0 } = routeOptions
    const bytes = Number(headers['content-length'] ?? (headers['transfer-encoding'] ? bodyLimit : 0))
    // Files go straight to the disk, and longer texts are refused.
    if (bytes <= bodyLimit) hold(request, reply, bytes)
  })
  service.addHook('onSend', async (request, reply, payload) => {
    if (typeof payload === 'string') hold(request, reply, payload.length)
  })
}
