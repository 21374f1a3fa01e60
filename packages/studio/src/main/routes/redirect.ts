import { shouldForceUpdate } from '../../app/device/app_update.ts'
import type { GetService } from '../../services/Services.ts'
import type { Place } from '../../ui/router/Page.ts'
import type { RouteEntry } from './RouteEntry.ts'

const at = (path: string): Place => ({ path, query: '', extra: undefined })

/** Says where somebody who wants to open a place is taken: the start page, if it may not be opened. */
export function createRedirect(get: GetService, routes: readonly RouteEntry[]) {
  const routeOf = (place: Place | undefined) => routes.find(({ path }) => path === place?.path)
  const isForUsers = (place: Place | undefined) => routeOf(place)?.allowAnonymous === false

  /** Without an answer of the service, whom the browser takes for a user stays one. */
  async function isSignedIn(): Promise<boolean> {
    const userService = await get('UserService')
    return userService.currentUser().then(
      (user) => user !== undefined,
      () => true,
    )
  }

  /** Whoever has to log in first comes back to where they wanted to go, or were when their session ended. */
  async function keepPlace(wanted: Place | undefined): Promise<void> {
    const router = await get('Router')
    const place = [wanted, router.read().at(-1)?.place].find(isForUsers)
    if (!place || (await isSignedIn())) return
    const navigationService = await get('NavigationService')
    navigationService.placeAfterLogin = place
  }

  async function lead(wanted: Place): Promise<Place> {
    const isDeeplink = wanted.path.startsWith('/dl')
    const place = { ...wanted, path: wanted.path.replace('/dl', '') }
    const route = routeOf(place)
    const isPlace =
      route !== undefined &&
      (route.allowDeeplink || !isDeeplink) &&
      (route.requires ?? []).every((name) => wanted.extra && name in wanted.extra)
    const isOpen =
      isPlace &&
      (route.allowAnonymous || (await isSignedIn())) &&
      (!route.isNative || (await get('StudioToggleService')).isNativeStudio)
    if (isOpen && place.path !== '/') return place
    await keepPlace(isPlace ? place : undefined)
    return isOpen ? place : at('/')
  }

  return async (wanted: Place): Promise<Place> => {
    if (await shouldForceUpdate()) return at('/app_update')
    const place = await lead(wanted)
    const errorReporting = await get('ErrorReportingService')
    errorReporting.addBreadcrumb(place.path)
    return place
  }
}
