/*
 * Tells the container how to make the services around sign-in, the user and navigation. Clients
 * get the shared `HttpClient`, while `service` first collects the named needs, then constructs the
 * class and waits for its `init`. Names such as `Router`, `Preferences` and `ProjectApi` belong to
 * other families, so this table works only in a container where those are registered too.
 * Importing it makes no service, since the factories run when the container is asked.
 */
import { AuthClient } from '../app/authentication/AuthClient.ts'
import { AuthenticationService } from '../app/authentication/AuthenticationService.ts'
import { LmsClient } from '../app/authentication/LmsClient.ts'
import { LoginLogoutHookService } from '../app/authentication/LoginLogoutHookService.ts'
import { NavigationService } from '../app/navigation/NavigationService.ts'
import { ProjectIdPersisterService } from '../app/navigation/ProjectIdPersisterService.ts'
import { QuavellaWebService } from '../app/navigation/QuavellaWebService.ts'
import { StudioToggleService } from '../app/navigation/StudioToggleService.ts'
import { UserClient } from '../app/user/UserClient.ts'
import { UserService } from '../app/user/UserService.ts'
import { client, type FactoriesOf, getNamed, service } from './Services.ts'

/** Accounts, and what leads people in and out. */
export interface AccountServices {
  AuthClient: AuthClient
  AuthenticationService: AuthenticationService
  LmsClient: LmsClient
  LoginLogoutHookService: LoginLogoutHookService
  NavigationService: NavigationService
  ProjectIdPersisterService: ProjectIdPersisterService
  QuavellaWebService: QuavellaWebService
  StudioToggleService: StudioToggleService
  UserClient: UserClient
  UserService: UserService
}

/**
 * The mapped type demands a factory for each name in the interface, so a name added there without
 * one here does not compile. The order of entries is free, as needs are looked up on request:
 * `AuthenticationService` stands before the `LmsClient` that it needs.
 */
export const accountServices: FactoriesOf<AccountServices> = {
  AuthClient: client(AuthClient),
  AuthenticationService: service(
    async () => AuthenticationService,
    'AppSettings',
    'AuthClient',
    'AuthenticatedClient',
    'LmsClient',
    'LoginLogoutHookService',
    'ProjectApi',
    'PushNotificationService',
    'StudioToggleService',
    'TrackingService',
    'UserClient',
  ),
  LmsClient: client(LmsClient),
  LoginLogoutHookService: service(
    async () => LoginLogoutHookService,
    'Analytics',
    'AppIconBadgeService',
    'BrazeService',
    'ExperimentationService',
    'ProjectIdPersisterService',
    'PushNotificationService',
    'SentryService',
    'StudioToggleService',
    'UserClient',
  ),
  NavigationService: service(
    async () => NavigationService,
    'Preferences',
    'ProjectIdPersisterService',
    'PushNotificationService',
    'QuavellaWebService',
    'Router',
    'StudioToggleService',
    'UserService',
  ),
  ProjectIdPersisterService: service(async () => ProjectIdPersisterService, 'Preferences', 'ProjectApi'),
  QuavellaWebService: service(async () => QuavellaWebService, 'Router'),
  StudioToggleService: service(
    async () => StudioToggleService,
    'AuthenticatedClient',
    'Preferences',
    'QuavellaWebService',
    'Router',
    'UserService',
  ),
  UserClient: client(UserClient),
  // Written by hand because `getAppSettings` is a function, and `service` hands over finished
  // services. No `init` is called here, so one added to the class would not run.
  UserService: async (get) =>
    new UserService({
      ...(await getNamed(get, ['SessionCookies', 'UserClient'])),
      // Asked for on call, so the user service is there without waiting for the settings. After a
      // failed request the next call asks again.
      getAppSettings: () => get('AppSettings'),
    }),
}
