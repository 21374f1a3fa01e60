/*
 * Makes the services that exist before the container, and registers them together with those that
 * need the container itself. `createEntryServices` runs first; its result goes into
 * `rootServices`, whose factories merely hand those objects out. A second container made with the
 * same entry therefore shares them. The router and the snack bars get the container's own `get`,
 * with which they can ask for services long after they were made.
 */
import { DeviceService } from '../app/device/DeviceService.ts'
import { PermissionService } from '../app/device/PermissionService.ts'
import { ErrorReportingService } from '../app/error_reporting/ErrorReportingService.ts'
import { SentryService } from '../app/error_reporting/SentryService.ts'
import type { Router } from '../ui/router/Router.ts'
import { SnackBarMessenger } from '../ui/snack_bar/SnackBarMessenger.ts'
import { SnackBarService } from '../ui/snack_bar/SnackBarService.tsx'
import { ThemeService } from '../ui/themes/ThemeService.ts'
import type { ServiceContainer } from './ServiceContainer.ts'
import type { FactoriesOf, GetService, Services } from './Services.ts'

/** There before anything else, and whatever fails: they outlive a start that has to be tried again. */
export interface EntryServices {
  DeviceService: DeviceService
  ErrorReportingService: ErrorReportingService
  PermissionService: PermissionService
  SentryService: SentryService
  ThemeService: ThemeService
}

/** What needs the container itself. */
export interface RootServices extends EntryServices {
  Router: Router
  SnackBarMessenger: SnackBarMessenger
  SnackBarService: SnackBarService
}

/**
 * The device and Sentry services are made first because error reporting takes both. The same two
 * objects are also handed out, so there is one of each.
 */
export function createEntryServices(): EntryServices {
  const deviceService = new DeviceService()
  const sentryService = new SentryService()
  return {
    DeviceService: deviceService,
    ErrorReportingService: new ErrorReportingService({ deviceService, sentryService }),
    PermissionService: new PermissionService(),
    SentryService: sentryService,
    ThemeService: new ThemeService(),
  }
}

/**
 * Taking `get` out of the container works because it is an arrow function in a field and keeps its
 * `this`. What is asked through it is not recorded as a need, so the container's search for
 * circles does not see it.
 */
export const rootServices = (
  { get }: ServiceContainer<Services>,
  entry: EntryServices,
  createRouter: (get: GetService) => Router,
): FactoriesOf<RootServices> => ({
  DeviceService: () => entry.DeviceService,
  ErrorReportingService: () => entry.ErrorReportingService,
  PermissionService: () => entry.PermissionService,
  SentryService: () => entry.SentryService,
  ThemeService: () => entry.ThemeService,
  // Here the container's `get` matters: `AudioEngineService` needs the `Router`, so a router that
  // asked for the engine through its factory's own `get` would be refused as a circle.
  // `createRouter` returns at once and so cannot wait for a service first.
  Router: () => createRouter(get),
  SnackBarMessenger: () => new SnackBarMessenger(),
  SnackBarService: async () => {
    // `AudioEngineService` needs this service, so the engine must not be awaited while the snack
    // bars are being made. It is asked for when the function is called, and the code for undoing
    // and editors is loaded then too.
    const getStudio = async () => {
      const { openSnackBarStudio } = await import('./openSnackBarStudio.ts')
      return openSnackBarStudio((await get('AudioEngineService')).store)
    }
    return new SnackBarService(getStudio, entry.ErrorReportingService, await get('SnackBarMessenger'))
  },
})
