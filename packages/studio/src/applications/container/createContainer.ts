/*
 * Joins six groups of factories in one container. rootServices alone is called, with the container
 * itself and what the entry hands in. A name may occur in one group only, or register throws; a
 * factory may need services of a later group, since it runs only when asked for.
 */
import { ServiceContainer } from './ServiceContainer.ts'
import type { Services } from './Services.ts'
import { accountServices } from './services/accountServices.ts'
import { appServices } from './services/appServices.ts'
import { organizerServices } from './services/organizerServices.ts'
import { platformServices } from './services/platformServices.ts'
import { type EntryServices, rootServices } from './services/rootServices.ts'
import { studioServices } from './services/studioServices.ts'

export function createContainer(entry: EntryServices): ServiceContainer<Services> {
  const container = new ServiceContainer<Services>()
  return container
    .register(rootServices(container, entry))
    .register(platformServices)
    .register(accountServices)
    .register(appServices)
    .register(studioServices)
    .register(organizerServices)
}
