import { setTimeout as wait } from 'node:timers/promises'
import type { FastifyInstance } from 'fastify'

/**
 * Gives a function that waits until every request has its answer. A closing service by itself waits only for
 * those that came to the first address of "localhost", and many machines have two.
 */
export function countRequests(service: FastifyInstance): () => Promise<void> {
  let unanswered = 0
  service.addHook('onRequest', async (_, { raw }) => {
    unanswered++
    raw.once('close', () => unanswered--)
  })
  return async () => {
    while (unanswered > 0) await wait(10)
  }
}
