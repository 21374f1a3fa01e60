import { accountServices } from './accountServices.ts'
import { appServices } from './appServices.ts'
import { organizerServices } from './organizerServices.ts'
import { platformServices } from './platformServices.ts'
import { type EntryServices, rootServices } from './rootServices.ts'
import { ServiceContainer } from './ServiceContainer.ts'
import type { Services } from './Services.ts'
import { studioServices } from './studioServices.ts'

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
