/*
 * Passes a log-in or log-out on to the services that keep something about the user. On log-in it
 * starts the hooks side by side, and one of them asks the service for the identifier that
 * analytics and error reports share. On log-out it works through its steps one after another.
 * `AuthenticationService` calls it once a session has been restored, or after it has been reset.
 */
import { ignored } from '@quavella/qutils/promises'
import type { SentryService } from '../error_reporting/SentryService.ts'
import type { ExperimentationService } from '../experimentation/ExperimentationService.ts'
import type { ProjectIdPersisterService } from '../navigation/ProjectIdPersisterService.ts'
import type { StudioToggleService } from '../navigation/StudioToggleService.ts'
import type { AppIconBadgeService } from '../push/AppIconBadgeService.ts'
import type { BrazeService } from '../push/BrazeService.ts'
import type { PushNotificationService } from '../push/PushNotificationService.ts'
import type { Analytics } from '../tracking/Analytics.ts'
import type { UserClient } from '../user/UserClient.ts'

interface Needs {
  readonly analytics: Analytics
  readonly appIconBadgeService: AppIconBadgeService
  readonly brazeService: BrazeService
  readonly experimentationService: ExperimentationService
  readonly projectIdPersisterService: ProjectIdPersisterService
  readonly pushNotificationService: PushNotificationService
  /** Also reports crashes. */
  readonly sentryService: SentryService
  readonly studioToggleService: StudioToggleService
  readonly userClient: UserClient
}

/**
 * Longer identifiers lose their end: of 40 characters the first 36 stay, while one of 20 stays
 * whole.
 */
const longestIdentifier = 36

/** Tells the app's services that somebody has signed in, or out. */
export class LoginLogoutHookService {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  /** One that fails stops none of the others. */
  async onLogin(): Promise<void> {
    await this.needs.studioToggleService.update()
    // Each call starts its work as the array is built, so the five overlap and can't rely on each
    // other's results.
    const hooks = [
      this.identifyUser(),
      this.needs.pushNotificationService.enable(),
      this.needs.brazeService.enable(),
      this.needs.appIconBadgeService.update(),
      this.needs.experimentationService.refresh(),
    ]
    // Nobody else would catch a failure that comes while others are still at work.
    await Promise.all(hooks).finally(() => Promise.all(hooks.map(ignored)))
  }

  /**
   * Each awaited step must succeed before the next begins, so a failure leaves the later ones
   * undone and reaches the caller.
   */
  async onLogout(): Promise<void> {
    await this.needs.appIconBadgeService.reset()
    await this.needs.projectIdPersisterService.clear()
    this.needs.analytics.reset()
    this.needs.sentryService.setUserIdentifier('')
    await this.needs.experimentationService.refresh()
  }

  /**
   * Both setters wait for the answer, so when the request fails neither is called.
   */
  private async identifyUser(): Promise<void> {
    const { encryptedPartnerUid } = await this.needs.userClient.getMeForPartner1('ga4')
    const identifier = encryptedPartnerUid.slice(0, longestIdentifier)
    this.needs.analytics.setUserProperty('quavellaUserId', identifier)
    this.needs.sentryService.setUserIdentifier(identifier)
  }
}
