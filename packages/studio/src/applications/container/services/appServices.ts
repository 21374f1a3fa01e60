/*
 * Tells the container how to make the services for error reports, the device, permissions and
 * themes. BugClient waits for HttpClient, and ErrorReportingService needs two others of this
 * group; the remaining four need nothing.
 */
import { ThemeService } from '../../../mechanisms/themes/ThemeService.ts'
import { DeviceService } from '../../device/DeviceService.ts'
import { PermissionService } from '../../device/PermissionService.ts'
import { BugClient } from '../../error_reporting/BugClient.ts'
import { ErrorReportingService } from '../../error_reporting/ErrorReportingService.ts'
import { SentryService } from '../../error_reporting/SentryService.ts'
import { type FactoriesOf, service } from '../Services.ts'

/** What the app does beside the music: reports, usage, messages, flags, the device. */
export interface AppServices {
  BugClient: BugClient
  DeviceService: DeviceService
  ErrorReportingService: ErrorReportingService
  PermissionService: PermissionService
  SentryService: SentryService
  ThemeService: ThemeService
}

export const appServices: FactoriesOf<AppServices> = {
  BugClient: async (get) => new BugClient(await get('HttpClient')),
  // The arrow matters even without needs: it puts off the construction until somebody asks, where
  // a plain instance would be made on loading.
  DeviceService: () => new DeviceService(),
  ErrorReportingService: service(async () => ErrorReportingService, 'DeviceService', 'SentryService'),
  PermissionService: () => new PermissionService(),
  SentryService: () => new SentryService(),
  ThemeService: () => new ThemeService(),
}
