import type { CatalogueView } from '@quavella/qv_api_client/contract/catalogue'
import type { Accounts } from '../accounts/Accounts.ts'
import type { User } from '../accounts/User.ts'
import { ServiceError } from '../requests/ServiceError.ts'

/** What waits to be published is for those who decide on it. */
export function checkView(view: CatalogueView, user: User, accounts: Accounts) {
  if (view !== 'pending' || accounts.hasPermission(user, 'PENDING_AND_DELETED_CONTENT_VIEW')) return
  throw new ServiceError('AccessDeniedException', 'You may not see what waits to be published.')
}
