import { day } from '@quavella/qutils/durations'
import type { FastifyInstance } from 'fastify'

/**
 * Has things deleted that nobody needs, now and every day. Nothing goes unless `isSound` says so of the database: what
 * a damaged one doesn't name may well be needed.
 */
export function cleanDaily(
  service: FastifyInstance,
  isSound: () => Promise<boolean>,
  clean: () => Promise<unknown>,
) {
  let cleaned: Promise<unknown> = Promise.resolve()
  const start = () => {
    cleaned = isSound()
      .then((isSound) => isSound && clean())
      .catch((error) => console.error(`What nobody needs stays on the disk: ${error}`))
  }
  start()
  const cleaning = setInterval(start, day).unref()
  service.addHook('onClose', () => {
    clearInterval(cleaning)
    return cleaned
  })
}
