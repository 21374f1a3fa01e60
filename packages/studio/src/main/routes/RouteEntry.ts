import { type ComponentType, createElement, type ReactElement } from 'react'
import { type GetService, getNamed, type Named, type ServiceName } from '../../services/Services.ts'
import type { Place } from '../../ui/router/Page.ts'
import type { RouteExtras } from '../../ui/router/RouteExtras.ts'

/** A place as the screen of one route sees it. */
type PlaceOn<Path extends string> = Omit<Place, 'extra'> & {
  readonly extra: Path extends keyof RouteExtras ? RouteExtras[Path] : undefined
}

type MemberOf<Path extends string> = Path extends keyof RouteExtras ? keyof RouteExtras[Path] & string : never

interface Route<Path extends string> {
  /** Whether somebody who has not signed in may open it. */
  readonly allowAnonymous: boolean
  /** Whether a link from elsewhere may open it. */
  readonly allowDeeplink: boolean
  /** Whether it is there only for who works in the native studio, which alone has a sound engine. */
  readonly isNative?: boolean
  /** What of the extra the screen cannot do without. A visitor who comes without it gets to the start page. */
  readonly requires?: readonly MemberOf<Path>[]
  /** What of the extra survives a reload. The browser keeps it on disk: no secrets. */
  readonly keeps?: readonly MemberOf<Path>[]
  /** Where one gets from it who has come from outside of the app, if not to the start page. */
  readonly leadsBackTo?: string
  /** For a query that holds a secret. */
  readonly hidesQuery?: boolean
  readonly builder: (get: GetService, place: PlaceOn<Path>) => Promise<ReactElement>
}

export interface RouteEntry extends Omit<Route<string>, 'requires' | 'keeps' | 'builder'> {
  readonly path: string
  readonly requires?: readonly string[]
  readonly keeps?: readonly string[]
  builder(get: GetService, place: Place): Promise<ReactElement>
}

export const route = <const Path extends string>(path: Path, entry: Route<Path>): RouteEntry =>
  ({ path, ...entry }) as RouteEntry

/**
 * Builds a screen whose code is loaded when somebody opens it, and which takes its services as properties:
 * `UserService` as `userService`. `readPlace` makes the other properties of what the route was opened with.
 */
export const screen =
  <Name extends ServiceName, At, Properties extends object = object>(
    load: () => Promise<ComponentType<Named<Name> & Properties>>,
    needs: readonly Name[] = [],
    readPlace?: (place: At) => Properties,
  ) =>
  async (get: GetService, place: At): Promise<ReactElement> => {
    const [Screen, services] = await Promise.all([load(), getNamed(get, needs)])
    return createElement(Screen, { ...services, ...(readPlace?.(place) as Properties) })
  }
