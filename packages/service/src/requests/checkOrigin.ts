import type { FastifyInstance, FastifyRequest } from 'fastify'
import { ServiceError } from '../ServiceError.ts'

/**
 * Refuses requests that call the service by another name: a stranger's page could have had that lead here. Links in
 * answers are built on what has passed.
 */
export function checkOrigin(service: FastifyInstance, hosts: readonly string[]) {
  service.addHook('onRequest', async ({ host, protocol }: FastifyRequest) => {
    // Nothing but a port may follow the name.
    const [, name = ''] = /^([^:]+)(?::\d+)?$/.exec(host) ?? []
    if (!hosts.includes(name)) {
      throw new ServiceError('BadRequestException', `This service is not called "${host}".`)
    }
    // A proxy may pass on whatever a visitor has written there.
    if (protocol !== 'http' && protocol !== 'https') {
      throw new ServiceError('BadRequestException', 'The proxy says neither http nor https.')
    }
  })
}
