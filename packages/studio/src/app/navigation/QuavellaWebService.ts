import { Origins } from '@quavella/qapirequest/Origins'
import { getCountryCode } from '../../i18n/locale.ts'
import { t } from '../../i18n/strings.ts'
import type { Router } from '../../ui/router/Router.ts'

/** The website in its frame. */
export interface WebViewController {
  /** None while a page of another site is shown. */
  readonly path: string | undefined
  /** Whether no page of the app lies over it. */
  readonly isInSight: boolean
  load(path: string): void
  reload(): void
  goBack(): void
}

/** A path of the website, whatever a text tries to lead to. */
function checkPath(path: string): string {
  const { origin, pathname, search, hash } = new URL(path, Origins.web)
  if (!path.startsWith('/') || origin !== Origins.web) throw new RangeError('Not a path of the website')
  return pathname + search + hash
}

const openOutside = (path: string) => void open(Origins.web + path, '_blank', 'noopener')

/** Opens pages of the website, and drives the one on screen. Its operations may be handed on as functions. */
export class QuavellaWebService {
  private readonly router: Pick<Router, 'go' | 'push'>
  /** Of the web experience, while that is open. Single pages of the website have none. */
  controller: WebViewController | undefined

  constructor({ router }: { router: Pick<Router, 'go' | 'push'> }) {
    this.router = router
  }

  /** Shows a path of the website, in the web experience that is open or in a new one. */
  async openPath(path: string): Promise<void> {
    const checked = checkPath(path)
    if (this.controller?.isInSight) this.controller.load(checked)
    else await this.router.go('/quavella_web', { path: checked })
  }

  readonly goToProjectsInWeb = () => this.openPath('/home/creator/projects')

  readonly goToConversationInWeb = (id: string) =>
    this.openPath(`/home/creator/messages/${encodeURIComponent(id)}`)

  readonly getProjectInWebRouteInfo = (projectId: string) =>
    ({ location: '/quavella_web', extra: { path: `/studio/${encodeURIComponent(projectId)}` } }) as const

  /** Comes back when the page is left. */
  readonly pushForgotPasswordInWeb = () =>
    this.router.push('/quavella_web', { path: '/forgotpassword', title: t.common.forgotPassword })

  readonly pushPrivacyPolicy = () => openOutside('/legal/privacy/world')

  readonly pushTerms = () => openOutside(`/legal/terms/creator/${getCountryCode() === 'US' ? 'us' : 'world'}`)

  goBack(): void {
    this.controller?.goBack()
  }

  isInStudio(): boolean {
    return this.controller?.path?.split('/')[1] === 'studio'
  }

  /** So that the website's lists show what has changed. Its studio is left in peace. */
  reloadUnlessInStudio(): void {
    if (!this.isInStudio()) this.controller?.reload()
  }
}
