/*
 * Joins the four lists of routes into the one table of places in the application.
 */
import type { RouteEntry } from './RouteEntry.ts'
import { accountRoutes } from './routes/accountRoutes.ts'
import { appRoutes } from './routes/appRoutes.ts'
import { organizerRoutes } from './routes/organizerRoutes.ts'
import { studioRoutes } from './routes/studioRoutes.ts'

/**
 * Order counts only if two lists hold the same path: a search for the first match, as in
 * `createRedirect`, would take the earlier one.
 */
export const routeTable: readonly RouteEntry[] = [
  ...accountRoutes,
  ...organizerRoutes,
  ...studioRoutes,
  ...appRoutes,
]
