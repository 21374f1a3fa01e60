import { shouldForceUpdate } from '../../app/device/app_update.ts'
import type { UserService } from '../../app/user/UserService.ts'
import type { GetService } from '../../services/Services.ts'
import type { Place } from '../../ui/router/Page.ts'
import type { RouteEntry } from './RouteEntry.ts'

const at = (path: string): Place => ({ path, query: '', extra: undefined })

/** Without an answer of the service, whom the browser takes for a user stays one. */
const isSignedIn = (userService: UserService): Promise<boolean> =>
  userService.currentUser().then(
    (user) => user !== undefined,
    () => true,
  )

/** Says where somebody who wants to open a place is taken: the start page, if it may not be opened. */
export const createRedirect =
  (get: GetService, routes: readonly RouteEntry[]) =>
  async (wanted: Place): Promise<Place> => {
    if (await shouldForceUpdate()) return at('/app_update')
    const isDeeplink = wanted.path.startsWith('/dl')
    const path = wanted.path.replace('/dl', '')
    const route = routes.find((entry) => entry.path === path)
    const isOpen =
      route &&
      (route.allowDeeplink || !isDeeplink) &&
      (route.requires ?? []).every((name) => wanted.extra && name in wanted.extra) &&
      (route.allowAnonymous || (await isSignedIn(await get('UserService'))))
    const place = isOpen ? { ...wanted, path } : at('/')
    const errorReporting = await get('ErrorReportingService')
    errorReporting.addBreadcrumb(place.path)
    return place
  }
