import type { IncomingMessage } from 'node:http'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Settings } from '../settings/Settings.ts'
import { ServiceError } from './ServiceError.ts'

// Nothing but a port may follow the name.
export const nameOf = (host: string): string => /^([^:]+)(?::\d+)?$/.exec(host)?.[1] ?? ''

/**
 * Refuses requests that call the service by another name: a stranger's page could have had that lead here. Links in
 * answers are built on what has passed.
 */
export function checkOrigin(service: FastifyInstance, hosts: readonly string[]) {
  service.addHook('onRequest', async ({ host, protocol }: FastifyRequest) => {
    if (!hosts.includes(nameOf(host))) {
      throw new ServiceError('BadRequestException', `This service is not called "${host}".`)
    }
    // A proxy may pass on whatever a visitor has written there.
    if (protocol !== 'http' && protocol !== 'https') {
      throw new ServiceError('BadRequestException', 'The proxy says neither http nor https.')
    }
  })
}

/** The same for live connections, which are no requests. Browsers say whose page opens one. */
export function isOwnConnection(
  { headers }: IncomingMessage,
  { hosts, proxies }: Pick<Settings, 'hosts' | 'proxies'>,
): boolean {
  const { host, origin, 'x-forwarded-host': forwarded } = headers
  // No page can write that header, so it needs no proof that it comes from a proxy.
  const called = String((proxies && forwarded) || host).replace(/.*, */, '')
  const isOwn = (name: string) => hosts.includes(name)
  return isOwn(nameOf(called)) && (!origin || isOwn(URL.parse(origin)?.hostname ?? ''))
}
