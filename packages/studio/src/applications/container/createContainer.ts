import { ServiceContainer } from './ServiceContainer.ts'
import type { Services } from './Services.ts'
import { accountServices } from './services/accountServices.ts'
import { appServices } from './services/appServices.ts'
import { organizerServices } from './services/organizerServices.ts'
import { platformServices } from './services/platformServices.ts'
import { studioServices } from './services/studioServices.ts'

export const createContainer = (): ServiceContainer<Services> =>
  new ServiceContainer<Services>()
    .register(platformServices)
    .register(accountServices)
    .register(appServices)
    .register(studioServices)
    .register(organizerServices)
