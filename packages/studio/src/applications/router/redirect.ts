import type { Place } from '../../mechanisms/router/Page.ts'
import type { GetService } from '../container/Services.ts'
import type { RouteEntry } from './RouteEntry.ts'

const start: Place = { path: '/', query: '', extra: undefined }

/** Says where somebody who wants to open a place is taken: whoever may not go there comes to the start page. */
export const createRedirect =
  (get: GetService, routes: readonly RouteEntry[]) =>
  async (wanted: Place): Promise<Place> => {
    const isDeeplink = wanted.path.startsWith('/dl')
    const path = wanted.path.replace('/dl', '')
    const route = routes.find((entry) => entry.path === path)
    const client = await get('AuthenticatedClient')
    const isLoggedIn = await client.isLoggedIn()
    const isOpen =
      route &&
      (route.allowDeeplink || !isDeeplink) &&
      (route.allowAnonymous || isLoggedIn) &&
      (route.requires ?? []).every((name) => wanted.extra && name in wanted.extra)
    return isOpen ? { ...wanted, path } : start
  }
