import { Origins } from '@quavella/qapirequest/Origins'
import { ignored } from '@quavella/qutils/promises'
import { mixFormats } from '@quavella/qv_api_client/contract/journal'
import { shouldForceUpdate } from '../../app/device/app_update.ts'
import type { Named } from '../../services/Services.ts'
import type { Navigator } from '../../ui/router/useRouter.ts'
import type { WebViewEvents } from './WebView.ts'

export type WebExperienceServices = Named<
  | 'AppIconBadgeService'
  | 'AppSettings'
  | 'AuthenticationService'
  | 'PermissionService'
  | 'ProjectIdPersisterService'
  | 'ShareService'
  | 'StreamClient'
  | 'TrackingService'
  | 'UserService'
>

/** What of it shows beside the page. */
interface Surroundings {
  setBannerAllowed(isAllowed: boolean): void
  setDialogOpen(isOpen: boolean): void
  setFailed(hasFailed: boolean): void
  goBack(): void
}

/** "/studio/17/" has the segments "studio", "17" and "". */
const segmentsOf = (path: string): readonly string[] => {
  const { pathname } = new URL(path, Origins.web)
  return pathname === '/' ? [] : pathname.slice(1).split('/')
}

/** The page of the app that stands in place of one of the website; none when the website shows its own. */
function appPageOf([first]: readonly string[]): '/' | '/login' | undefined {
  if (first === undefined || ['musicmakers', 'content', 'edu'].includes(first)) return '/'
  return first === 'login' ? '/login' : undefined
}

/** Does for the pages of the website what only the app can do, and leads back into the app from them. */
export class WebExperience implements WebViewEvents {
  private readonly services: WebExperienceServices
  private readonly router: Navigator
  private readonly surroundings: Surroundings
  /** The website is on its way back from its invites, in whose place the app shows its own. */
  private isLeavingInvites = false

  constructor(services: WebExperienceServices, router: Navigator, surroundings: Surroundings) {
    this.services = services
    this.router = router
    this.surroundings = surroundings
  }

  shouldLoad(path: string): boolean {
    // A page cannot wait for the answer, which is there already but for once in a while.
    void this.updateIfDue()
    const segments = segmentsOf(path)
    const page = appPageOf(segments)
    if (page) void this.router.go(page)
    else if (segments[0] === 'studio' && segments.at(-1) === '') {
      this.services.trackingService.logEvent('Enter Studio', { label: 'android' })
    }
    return page === undefined
  }

  visited(path: string): void {
    const { appIconBadgeService, authenticationService, permissionService, projectIdPersisterService } =
      this.services
    this.surroundings.setFailed(false)
    this.surroundings.setDialogOpen(false)
    // Whoever cannot be known now is invited another time.
    void ignored(this.allowBanner(path))
    if (authenticationService.isSessionCookieAuthenticated()) void appIconBadgeService.update()

    const [first, second, third] = segmentsOf(path)
    if (first === 'studio' && second !== undefined && second !== 'fork') {
      void projectIdPersisterService.store(second)
    } else if (first === 'signup') {
      void this.router.go('/signup')
    } else if (first === 'musicmakers') {
      void this.router.go('/')
    } else if (first === 'home' && second === 'creator') {
      if (third === 'projects') void projectIdPersisterService.clear()
      if (third === 'settings') void permissionService.requestCameraPermission()
      if (third === 'invites') {
        this.isLeavingInvites = true
        this.surroundings.goBack()
        return
      }
    }
    // Sooner, the step back would take this page away again.
    if (this.isLeavingInvites) void this.router.push('/invites')
    this.isLeavingInvites = false
  }

  windowRequested(address: URL): void {
    const { supportHost } = this.services.appSettings
    if (address.href.startsWith(Origins.web + import.meta.env.BASE_URL))
      void this.router.push('/native_opt_in')
    else if (address.host === supportHost) open(address, '_blank', 'noopener')
  }

  called(handler: string, argument: unknown): void {
    if (handler === 'ajaxHandler') void this.follow(new URL(String(argument), Origins.web))
    if (handler === 'dialogStateChanged') this.surroundings.setDialogOpen(argument === true)
  }

  failed(): void {
    this.surroundings.setFailed(true)
  }

  private async updateIfDue(): Promise<void> {
    if (await shouldForceUpdate()) await this.router.go('/app_update')
  }

  /** Goes along with what a page asks the service for. */
  private async follow(request: URL): Promise<void> {
    const [first, second, third] = segmentsOf(request.pathname)
    if (third === undefined || second === undefined) return
    if (first === 'download2') {
      const wanted = request.searchParams.get('format')
      const format = mixFormats.find((each) => each === wanted) ?? 'mp3'
      const mix = await this.services.streamClient.downloadMix(format, second)
      await this.services.shareService.shareXFiles([mix])
    } else if (first === 'api' && second === 'auth' && third === 'logout1') {
      await this.services.authenticationService.leave()
    }
  }

  /** Invites to the native studio whoever may use it, where there is time for it. */
  private async allowBanner(path: string): Promise<void> {
    const { userService } = this.services
    const isAllowed =
      segmentsOf(path).join('/') === 'home/creator/projects' &&
      (await userService.hasFeature('allowNativeStudio')) &&
      (await userService.hasFeature('showMobileNativeOptInBanner'))
    this.surroundings.setBannerAllowed(isAllowed)
  }
}
