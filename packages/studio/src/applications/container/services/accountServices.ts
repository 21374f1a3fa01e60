import type { ProjectIdPersisterService } from '../../../creator/studio_toggle/ProjectIdPersisterService.ts'
import { QuavellaWebService } from '../../../experiences/web/QuavellaWebService.ts'
import { AuthClient } from '../../authentication/AuthClient.ts'
import { LmsClient } from '../../authentication/LmsClient.ts'
import { UserClient } from '../../user/UserClient.ts'
import { type FactoriesOf, service } from '../Services.ts'

/** Accounts, and what leads people in and out. */
export interface AccountServices {
  AuthClient: AuthClient
  LmsClient: LmsClient
  ProjectIdPersisterService: ProjectIdPersisterService
  QuavellaWebService: QuavellaWebService
  UserClient: UserClient
}

export const accountServices: FactoriesOf<AccountServices> = {
  AuthClient: async (get) => new AuthClient(await get('HttpClient')),
  LmsClient: async (get) => new LmsClient(await get('HttpClient')),
  ProjectIdPersisterService: service(
    async () =>
      (await import('../../../creator/studio_toggle/ProjectIdPersisterService.ts')).ProjectIdPersisterService,
    'Preferences',
    'ProjectApi',
  ),
  QuavellaWebService: () => new QuavellaWebService(),
  UserClient: async (get) => new UserClient(await get('HttpClient')),
}
