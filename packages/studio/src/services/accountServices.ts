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
import { type FactoriesOf, service } from './Services.ts'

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

export const accountServices: FactoriesOf<AccountServices> = {
  AuthClient: async (get) => new AuthClient(await get('HttpClient')),
  AuthenticationService: service(
    async () => AuthenticationService,
    'AppSettings',
    'AuthClient',
    'AuthenticatedClient',
    'LmsClient',
    'LoginLogoutHookService',
    'PushNotificationService',
    'TrackingService',
    'UserClient',
  ),
  LmsClient: async (get) => new LmsClient(await get('HttpClient')),
  LoginLogoutHookService: service(
    async () => LoginLogoutHookService,
    'Analytics',
    'AppIconBadgeService',
    'BrazeService',
    'ExperimentationService',
    'ProjectIdPersisterService',
    'PushNotificationService',
    'SentryService',
    'StudioTimeTracker',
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
  UserClient: async (get) => new UserClient(await get('HttpClient')),
  UserService: service(async () => UserService, 'AppSettings', 'ErrorReportingService', 'UserClient'),
}
