/*
 * Joins the lists of routes into the one that `createRouter` and `redirect` search by path; the
 * first match wins.
 */
import { accountRoutes } from './accountRoutes.ts'
import { appRoutes } from './appRoutes.ts'
import { organizerRoutes } from './organizerRoutes.ts'
import type { RouteEntry } from './RouteEntry.ts'
import { studioRoutes } from './studioRoutes.ts'

export const routeTable: readonly RouteEntry[] = [
  ...accountRoutes,
  ...organizerRoutes,
  ...studioRoutes,
  ...appRoutes,
]
