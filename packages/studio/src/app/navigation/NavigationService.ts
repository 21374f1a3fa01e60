import { type StorageApi, StorageKey } from '@quavella/acp/storage/StorageApi'
import { day } from '@quavella/qutils/durations'
import type { Place } from '../../ui/router/Page.ts'
import type { Router } from '../../ui/router/Router.ts'
import type { UserService } from '../user/UserService.ts'
import type { QuavellaWebService } from './QuavellaWebService.ts'
import type { StudioToggleService } from './StudioToggleService.ts'

interface Needs {
  readonly preferences: StorageApi<string>
  readonly projectIdPersisterService: { read(): Promise<string | undefined> }
  readonly pushNotificationService: { shouldShowPushPrimer(): Promise<boolean> }
  readonly router: Pick<Router, 'go'>
  readonly quavellaWebService: Pick<QuavellaWebService, 'getProjectInWebRouteInfo'>
  readonly studioToggleService: Pick<StudioToggleService, 'isNativeStudio' | 'enableNativeStudio'>
  readonly userService: Pick<UserService, 'currentUser'>
}

interface RouteTarget {
  readonly location: string
  readonly extra?: object
}

/** "true" once somebody has seen the home page on this device. */
export const hasShownOptOutWelcome = new StorageKey('hasShownOptOutWelcome')

/** Decides what somebody sees first after signing in. */
export class NavigationService {
  private readonly needs: Needs
  /** Where somebody was, or wanted to go, who had to log in first. */
  placeAfterLogin: Place | undefined

  constructor(needs: Needs) {
    this.needs = needs
  }

  async goInitialLoggedInRoute(): Promise<void> {
    const { location, extra } = await this.initialLoggedInRoute()
    const { placeAfterLogin: place } = this
    // From there it goes on here.
    if (location !== '/push_primer') this.placeAfterLogin = undefined
    if (place && location === '/home') await this.needs.router.go(place.path + place.query, place.extra)
    else await this.needs.router.go(location, extra)
  }

  /** Leads first-time users to the native studio, and for that switches it on. */
  async initialLoggedInRoute(): Promise<RouteTarget> {
    const { pushNotificationService, studioToggleService } = this.needs
    const isFirstTime = await this.shouldEnableNative()
    if (!isFirstTime && !studioToggleService.isNativeStudio) return this.webRoute()

    if (isFirstTime) studioToggleService.enableNativeStudio()
    const isWelcome = isFirstTime && !(await this.isNewSignup())
    if (await pushNotificationService.shouldShowPushPrimer()) return { location: '/push_primer' }
    return { location: isWelcome ? '/native_welcome' : '/home' }
  }

  private async webRoute(): Promise<RouteTarget> {
    const projectId = await this.needs.projectIdPersisterService.read()
    return projectId === undefined
      ? { location: '/quavella_web', extra: { path: '/home/creator/projects' } }
      : this.needs.quavellaWebService.getProjectInWebRouteInfo(projectId)
  }

  private async shouldEnableNative(): Promise<boolean> {
    if ((await this.needs.preferences.read(hasShownOptOutWelcome)) === 'true') return false
    return !(await this.needs.userService.currentUser())?.educational
  }

  /** Whether the account is less than a day old. */
  private async isNewSignup(): Promise<boolean> {
    const { created } = (await this.needs.userService.currentUser()) ?? {}
    return created !== undefined && Date.now() - created.getTime() < day
  }
}
