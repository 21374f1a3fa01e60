import fastify, { type FastifyInstance } from 'fastify'
import { ServiceError, sendError } from './ServiceError.ts'
import type { Settings } from './Settings.ts'
import { serveApp } from './serveApp.ts'

export function createService(settings: Settings): FastifyInstance {
  const service = fastify({ frameworkErrors: sendError })
  service.setErrorHandler(sendError)
  service.setNotFoundHandler(async () => {
    throw new ServiceError('NotFoundException', 'There is nothing at this address.')
  })
  service.addHook('onRequest', async ({ hostname }) => {
    if (settings.hosts.includes(hostname)) return
    throw new ServiceError('BadRequestException', `This service is not called "${hostname}".`)
  })
  service.register(serveApp, { folder: settings.appFolder })
  return service
}
