import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { breathe } from '@quavella/qutils/breathe'
import type { AccountServices } from './accountServices.ts'
import type { AppServices } from './appServices.ts'
import type { OrganizerServices } from './organizerServices.ts'
import type { PlatformServices } from './platformServices.ts'
import type { RootServices } from './rootServices.ts'
import type { Factories, Get } from './ServiceContainer.ts'
import type { StudioServices } from './studioServices.ts'

/** All services of the app, by the names of their types. */
export interface Services
  extends RootServices,
    PlatformServices,
    AccountServices,
    AppServices,
    StudioServices,
    OrganizerServices {}

export type ServiceName = keyof Services
export type GetService = Get<Services>
export type FactoriesOf<Family> = Factories<Family, Services>

/** Services as their users take them: `UserService` under the name `userService`. */
export type Named<Name extends ServiceName> = {
  readonly [Each in Name as Uncapitalize<Each>]: Services[Each]
}

export async function getNamed<Name extends ServiceName>(
  get: GetService,
  names: readonly Name[],
): Promise<Named<Name>> {
  const entries = names.map(
    async (name) => [name.charAt(0).toLowerCase() + name.slice(1), await get(name)] as const,
  )
  return Object.fromEntries(await Promise.all(entries)) as Named<Name>
}

/** Makes one of the clients that put calls of the service into words. */
export const client =
  <Type>(Client: new (client: HttpClient) => Type) =>
  async (get: GetService): Promise<Type> =>
    new Client(await get('HttpClient'))

type ServiceClass<Name extends ServiceName, Type> = new (
  services: Named<Name>,
) => Type & { init?(): Promise<unknown> }

/**
 * Makes a service whose class takes what it needs as one object of named services. Nobody gets it before its
 * `init`, if it has one, is done. What the first screen does without loads its class when it is needed:
 * `service(async () => (await import('./Heavy.ts')).Heavy, 'Preferences')`.
 */
export const service =
  <Name extends ServiceName, Type>(
    load: () => Promise<ServiceClass<Name, Type>>,
    ...needs: readonly Name[]
  ) =>
  async (get: GetService): Promise<Type> => {
    const [Class, services] = await Promise.all([load(), getNamed(get, needs)])
    // The start makes dozens of them.
    await breathe()
    const made = new Class(services)
    await made.init?.()
    return made
  }
