import { AccountMergeException, ApiValidationException, isRefusal } from '@quavella/qapirequest/ApiException'
import { Origins } from '@quavella/qapirequest/Origins'
import { Logger } from '@quavella/qlogger/Logger'
import { accountCalls } from '@quavella/qv_api_client/contract/account'
import type { AppSettings } from '@quavella/qv_api_client/contract/appServices'
import { type SigninProvider, signinProvider } from '@quavella/qv_api_client/contract/fields'
import type { ProjectApi } from '@quavella/qv_api_client/projects/ProjectApi'
import type { ProviderCredential } from '../../ui/router/RouteExtras.ts'
import type { AuthenticatedClient } from '../client/AuthenticatedClient.ts'
import type { StudioToggleService } from '../navigation/StudioToggleService.ts'
import type { UserClient } from '../user/UserClient.ts'
import type { AuthClient } from './AuthClient.ts'
import type { AuthenticationResult } from './AuthenticationResult.ts'
import { askProvider } from './askProvider.ts'
import type { LmsClient } from './LmsClient.ts'

interface Needs {
  readonly appSettings: Pick<AppSettings, 'providers'>
  readonly authClient: AuthClient
  readonly lmsClient: LmsClient
  readonly userClient: UserClient
  readonly authenticatedClient: AuthenticatedClient
  readonly projectApi: Pick<ProjectApi, 'getProject1'>
  readonly loginLogoutHookService: { onLogin(): Promise<unknown>; onLogout(): Promise<unknown> }
  readonly pushNotificationService: { disable(): Promise<unknown> }
  readonly studioToggleService: Pick<
    StudioToggleService,
    'enableNativeStudio' | 'persistNativeStudioPreference'
  >
  readonly trackingService: { logLogin(method: string): unknown; logSignup(method: string): unknown }
}

/** What somebody enters for an account with an e-mail address. */
interface EmailSignup {
  readonly email: string
  readonly password: string
  readonly countryCode: string
  /** yyyy-MM-dd */
  readonly birthDate: string
  readonly captchaCode: string
}

interface SocialSignup {
  readonly loginToken: ProviderCredential
  readonly countryCode: string
  /** yyyy-MM-dd */
  readonly birthDate: string
  /** The password of the account that already has the provider's address. */
  readonly mergePassword?: string
}

const log = new Logger('StudioApp')

/** Apple accounts have two names, after the app in which they were linked. */
export const isApple = ({ provider }: ProviderCredential): boolean =>
  provider === 'apple' || provider === 'studioappapple'

/** Loads the app as if somebody had just opened it, and never comes back. */
function beginAnew(address = import.meta.env.BASE_URL): Promise<never> {
  location.replace(address)
  return new Promise(() => {})
}

/** Every way into an account, and the one out of it. */
export class AuthenticationService {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  /** Whether somebody is signed in still. */
  readonly restoreSession = (): Promise<boolean> => this.needs.authenticatedClient.restoreSession()

  /** Says so without asking the service. */
  readonly isSessionCookieAuthenticated = (): boolean =>
    this.needs.authenticatedClient.hasAuthenticatedCookie()

  /** Lets somebody sign in at a provider. None when they refuse or leave. */
  async askProvider(provider: SigninProvider): Promise<ProviderCredential | 'notSetUp' | undefined> {
    const client = this.needs.appSettings.providers[provider]
    return client ? askProvider(provider, client) : 'notSetUp'
  }

  /** Whether nobody has signed in with this account at a provider before. */
  async isNewUser(credential: ProviderCredential): Promise<boolean> {
    const { provider, userReference } = credential
    if (userReference === undefined) throw new Error(`Nothing tells whose account at ${provider} this is`)
    const { userClient } = this.needs
    if (provider === 'microsoft') return !(await userClient.checkSignupMicrosoftUser1(userReference))
    if (isApple(credential)) return !(await userClient.checkSignupApple1(userReference))
    return !(await userClient.checkSignupByProvider1(signinProvider.read(provider), userReference))
  }

  /** All ways in fail when the service does not answer. */
  async emailLogin(login = '', password = ''): Promise<AuthenticationResult> {
    try {
      await this.needs.authClient.login2(login, password)
    } catch (error) {
      if (!isRefusal(error)) throw error
      return 'failed'
    }
    this.needs.trackingService.logLogin('email')
    return this.enter()
  }

  async tokenLogin({ provider, token }: ProviderCredential): Promise<AuthenticationResult> {
    try {
      await this.needs.authClient.tokenLogin2(signinProvider.read(provider), token)
      return await this.enter(() => this.needs.trackingService.logLogin(provider))
    } catch (error) {
      if (!isRefusal(error)) throw error
      return 'failed'
    }
  }

  async emailSignup(fields: EmailSignup): Promise<AuthenticationResult> {
    try {
      await this.needs.userClient.emailSignupAgeCheck1(fields)
      return await this.enterFirst('email')
    } catch (error) {
      if (!isRefusal(error)) throw error
      const errors = error instanceof ApiValidationException ? error.errors : {}
      if ('captchaCode' in errors) return 'captchaInvalid'
      // An earlier try may have made the account, and its answer got lost.
      if ('email' in errors) return this.emailLogin(fields.email, fields.password)
      // Nothing else of the failure: it holds the password.
      log.info(`Email signup failed: ${error.statusCode} ${error.name}`)
      return 'failed'
    }
  }

  async socialSignup({ loginToken, ...fields }: SocialSignup): Promise<AuthenticationResult> {
    const { provider, token } = loginToken
    try {
      const type = signinProvider.read(provider)
      await this.needs.authClient.socialSignupAgeCheck1({ ...fields, type, token })
      return await this.enterFirst(provider)
    } catch (error) {
      if (!isRefusal(error)) throw error
      return error instanceof AccountMergeException ? 'accountMergeRequired' : 'failed'
    }
  }

  /** A picture with a text to repeat, as an address for this page. Each one takes the place of the last. */
  async generateCaptchaImage(): Promise<string> {
    const { httpClient } = this.needs.authenticatedClient
    const address = `${Origins.web}${accountCalls.captcha.path}?cb=${Math.random()}`
    const { data } = await httpClient.request(address, { responseType: 'bytes' })
    return URL.createObjectURL(new Blob([data], { type: 'image/png' }))
  }

  /** Signs in a student, and begins anew with what the platform names. Comes back only when that failed. */
  async launch({ provider, token }: ProviderCredential): Promise<void> {
    const { lmsClient, studioToggleService, trackingService } = this.needs
    let page: string | null
    try {
      page = await lmsClient.ltiLaunch(provider, token)
      if (!(await this.restoreSession())) return
    } catch (error) {
      log.warn('The launch failed', error)
      return
    }
    trackingService.logLogin(provider)
    studioToggleService.enableNativeStudio()
    await studioToggleService.persistNativeStudioPreference()
    await beginAnew(await this.findWayIn(page))
  }

  /** To be awaited before `logout`: it needs the session that ends there. */
  async preLogout(): Promise<void> {
    await this.needs.pushNotificationService.disable()
  }

  async logout(): Promise<void> {
    const { authenticatedClient, loginLogoutHookService } = this.needs
    await authenticatedClient.reset()
    await authenticatedClient.refreshCSRFToken()
    await loginLogoutHookService.onLogout()
  }

  /** Logs out and begins anew, so that nothing of this user is left for the next one. */
  readonly leave = async (): Promise<void> => {
    await this.preLogout()
    try {
      await this.logout()
    } catch (error) {
      // Whose session has ended can't log out once more.
      if (this.isSessionCookieAuthenticated()) throw error
      log.warn('The log-out broke off', error)
    }
    await beginAnew()
  }

  /** Into the song that a page of the website is about, if its user may; else to the list of songs. */
  private async findWayIn(page: string | null): Promise<string> {
    const [, projectId] = /^\/studio\/([\w-]+)/.exec(new URL(page ?? '/', Origins.web).pathname) ?? []
    const project = projectId && (await this.needs.projectApi.getProject1(projectId).catch(() => undefined))
    return project ? `${Origins.web}/studio/${projectId}/open` : `${import.meta.env.BASE_URL}home`
  }

  /** `onSuccess` comes before the app may begin anew. */
  private async enter(onSuccess?: () => void): Promise<'success' | 'failed'> {
    const { hasOtherUser } = this.needs.authenticatedClient
    if (!(await this.takeUpSession())) return 'failed'
    onSuccess?.()
    // What the app holds belongs to the one who was signed in before.
    if (hasOtherUser) await beginAnew()
    return 'success'
  }

  /** Answers whether the service has begun a session for somebody. */
  private async takeUpSession(): Promise<boolean> {
    if (!(await this.restoreSession())) return false
    try {
      await this.needs.loginLogoutHookService.onLogin()
    } catch (error) {
      // They are in, whatever there is to do besides.
      log.warn('Not every service has heard of the log-in', error)
    }
    return true
  }

  private enterFirst(method: string): Promise<'success' | 'failed'> {
    return this.enter(() => {
      this.needs.trackingService.logSignup(method)
      this.needs.trackingService.logLogin(method)
    })
  }
}
