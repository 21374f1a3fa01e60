/*
 * Tells the container how to make the services for usage reports, push messages, experiments and
 * the device, and fetches the settings that some of them start from. The entries build on each
 * other through the names they list: asking for `AppIconBadgeService` first brings up
 * `PushNotificationService`, which in turn waits for `PushNotificationClient` and the `Router`. A
 * need that fails makes the service that listed it fail as well. The classes are imported
 * directly, so they are loaded together with this table, though instances are made on request.
 */
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { type AppSettings, appServiceCalls } from '@quavella/qv_api_client/contract/appServices'
import { entranceTimeout } from '../app/client/entranceTimeout.ts'
import { ShareService } from '../app/device/ShareService.ts'
import { WakelockService } from '../app/device/WakelockService.ts'
import { BugClient } from '../app/error_reporting/BugClient.ts'
import { ExperimentationService } from '../app/experimentation/ExperimentationService.ts'
import { FidelioSdk } from '../app/experimentation/FidelioSdk.ts'
import { SecretService } from '../app/experimentation/SecretService.ts'
import { AppIconBadgeService } from '../app/push/AppIconBadgeService.ts'
import { BrazeService } from '../app/push/BrazeService.ts'
import { ConversationClient, PushNotificationClient } from '../app/push/PushNotificationClient.ts'
import { PushNotificationService } from '../app/push/PushNotificationService.ts'
import { Analytics } from '../app/tracking/Analytics.ts'
import { StudioTimeTracker } from '../app/tracking/StudioTimeTracker.ts'
import { TrackingService } from '../app/tracking/TrackingService.ts'
import { TrackingServiceTracker } from '../app/tracking/TrackingServiceTracker.ts'
import { client, type FactoriesOf, service } from './Services.ts'

/** What the app does beside the music: reports, usage, messages, flags, the device. */
export interface AppServices {
  Analytics: Analytics
  AppIconBadgeService: AppIconBadgeService
  /**
   * Plain data from the server rather than an instance of a class here. Whoever names it as a need
   * waits for the request.
   */
  AppSettings: AppSettings
  BrazeService: BrazeService
  BugClient: BugClient
  ConversationClient: ConversationClient
  ExperimentationService: ExperimentationService
  FidelioSdk: FidelioSdk
  PushNotificationClient: PushNotificationClient
  PushNotificationService: PushNotificationService
  SecretService: SecretService
  ShareService: ShareService
  StudioTimeTracker: StudioTimeTracker
  /**
   * Stands under `Tracker` and not under its class name, because `getNamed` then hands it over as
   * `tracker`, the name by which `createPlatform` takes it.
   */
  Tracker: TrackingServiceTracker
  TrackingService: TrackingService
  WakelockService: WakelockService
}

/**
 * The container keeps the promise, so everyone who asks shares one request. If it fails, those
 * waiting for it, such as `Analytics` and `BrazeService`, fail too, and the next one to ask starts
 * a new request.
 */
async function askForSettings(): Promise<AppSettings> {
  const url = Origins.web + appServiceCalls.settings.path
  // Uses a client of its own instead of the `HttpClient` service, so the settings do not wait for
  // `AuthenticatedClient` and the session cookies.
  const { data } = await new HttpClient().request(url, {
    responseType: 'json',
    idempotent: true,
    timeout: entranceTimeout,
  })
  return data as unknown as AppSettings
}

export const appServices: FactoriesOf<AppServices> = {
  Analytics: service(async () => Analytics, 'AppSettings'),
  AppIconBadgeService: service(
    async () => AppIconBadgeService,
    'ConversationClient',
    'ErrorReportingService',
    'PushNotificationService',
  ),
  AppSettings: askForSettings,
  BrazeService: service(async () => BrazeService, 'AppSettings', 'UserClient'),
  BugClient: client(BugClient),
  ConversationClient: client(ConversationClient),
  ExperimentationService: service(
    async () => ExperimentationService,
    'FidelioSdk',
    'SecretService',
    'UserClient',
  ),
  FidelioSdk: client(FidelioSdk),
  PushNotificationClient: client(PushNotificationClient),
  PushNotificationService: service(
    async () => PushNotificationService,
    'DeviceService',
    'ErrorReportingService',
    'Preferences',
    'PushNotificationClient',
    'QuavellaWebService',
    'Router',
  ),
  // Needs nothing, so a bare constructor call does. It stands in a function so that the object is
  // made on the first request and not on import.
  SecretService: () => new SecretService(),
  ShareService: () => new ShareService(),
  StudioTimeTracker: service(
    async () => StudioTimeTracker,
    'Preferences',
    'Router',
    'TrackingService',
    'UserService',
  ),
  Tracker: service(async () => TrackingServiceTracker, 'ErrorReportingService', 'TrackingService'),
  TrackingService: service(
    async () => TrackingService,
    'Analytics',
    'BugClient',
    'DeviceService',
    'Preferences',
  ),
  WakelockService: () => new WakelockService(),
}
