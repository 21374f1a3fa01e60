/*
 * Connects the router to the route table: whatever it asks about a place is answered by the entry
 * with the same path.
 */
import type { GetService } from '../../services/Services.ts'
import type { Place } from '../../ui/router/Page.ts'
import { Router } from '../../ui/router/Router.ts'
import { createRedirect } from './redirect.ts'
import { routeTable } from './routeTable.ts'

/**
 * `redirect` takes unknown paths to the start page, so this throws only for a place that hasn't
 * gone through it.
 */
const entryOf = ({ path }: Place) => {
  const entry = routeTable.find((route) => route.path === path)
  if (entry) return entry
  throw new Error(`There is no route ${path}`)
}

export const createRouter = (get: GetService): Router =>
  new Router({
    base: import.meta.env.BASE_URL,
    redirect: createRedirect(get, routeTable),
    backFrom: (place) => entryOf(place).leadsBackTo,
    hidesQuery: (place) => entryOf(place).hidesQuery ?? false,
    build: (place) => entryOf(place).builder(get, place),
    // For `/quavella_web`, `path` and `title` stay and other names go. A route without `keeps`
    // gives an empty object.
    keep(place) {
      const { keeps = [] } = entryOf(place)
      return Object.fromEntries(Object.entries(place.extra ?? {}).filter(([name]) => keeps.includes(name)))
    },
  })
