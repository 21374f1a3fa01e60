import { UserClient } from '../../user/UserClient.ts'
import type { FactoriesOf } from '../Services.ts'

/** Accounts, and what leads people in and out. */
export interface AccountServices {
  UserClient: UserClient
}

export const accountServices: FactoriesOf<AccountServices> = {
  UserClient: async (get) => new UserClient(await get('HttpClient')),
}
