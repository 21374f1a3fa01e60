/*
 * Tells the container how to make the services around accounts and navigation. The clients are
 * constructed directly from HttpClient; the others are described to service by their class and the
 * names of what they need. Loading this module builds nothing: a factory runs once, at the first
 * request for its service. Names that belong to other groups, such as 'Analytics' or 'Router',
 * must be registered in the same container, or the request fails.
 */
import { ProjectIdPersisterService } from '../../../creator/studio_toggle/ProjectIdPersisterService.ts'
import { StudioToggleService } from '../../../creator/studio_toggle/StudioToggleService.ts'
import { NavigationService } from '../../../experiences/user/navigation/NavigationService.ts'
import { QuavellaWebService } from '../../../experiences/web/QuavellaWebService.ts'
import { AuthClient } from '../../authentication/AuthClient.ts'
import { AuthenticationService } from '../../authentication/AuthenticationService.ts'
import { LmsClient } from '../../authentication/LmsClient.ts'
import { LoginLogoutHookService } from '../../user/LoginLogoutHookService.ts'
import { UserClient } from '../../user/UserClient.ts'
import { UserService } from '../../user/UserService.ts'
import { type FactoriesOf, service } from '../Services.ts'

/** Accounts, and what leads people in and out. */
export interface AccountServices {
  /**
   * The keys are the names by which services ask for each other, so a renamed key must change in
   * every list that mentions it, in the other groups too.
   */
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
 * The needs must not lead back to where they began, as the container rejects such a ring. One
 * chain here runs from AuthenticationService through LoginLogoutHookService, StudioToggleService
 * and UserService to UserClient, which needs only HttpClient.
 */
export const accountServices: FactoriesOf<AccountServices> = {
  // The container builds HttpClient once, so this client shares it with LmsClient and UserClient,
  // and an interceptor added to it applies to the calls of all three.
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
