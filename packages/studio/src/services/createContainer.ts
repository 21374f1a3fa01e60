/*
 * Puts the service families into one new container. Registering makes no service yet, and a name
 * that stands in two families throws here, at the start, before anybody asks for it.
 */
import type { Router } from '../ui/router/Router.ts'
import { accountServices } from './accountServices.ts'
import { appServices } from './appServices.ts'
import { organizerServices } from './organizerServices.ts'
import { platformServices } from './platformServices.ts'
import { type EntryServices, rootServices } from './rootServices.ts'
import { ServiceContainer } from './ServiceContainer.ts'
import type { GetService, Services } from './Services.ts'
import { studioServices } from './studioServices.ts'

export function createContainer(
  entry: EntryServices,
  createRouter: (get: GetService) => Router,
): ServiceContainer<Services> {
  // Must exist before the first `register`, because the root services take its `get` to ask for
  // other services later.
  const container = new ServiceContainer<Services>()
  return container
    .register(rootServices(container, entry, createRouter))
    .register(platformServices)
    .register(accountServices)
    .register(appServices)
    .register(studioServices)
    .register(organizerServices)
}
