import { HttpClient } from '@quavella/qapirequest/HttpClient'
import type { HttpRequest, Send } from '@quavella/qapirequest/HttpRequest'
import { Origins } from '@quavella/qapirequest/Origins'
import { Listeners } from '@quavella/qutils/Listeners'
import { ignored } from '@quavella/qutils/promises'
import { accountCalls, csrfHeader } from '@quavella/qv_api_client/contract/account'
import { entranceTimeout } from './entranceTimeout.ts'
import type { SessionCookies } from './SessionCookies.ts'

const asksForToken = ({ url }: HttpRequest): boolean => url.endsWith(accountCalls.csrfToken.path)
/** Whether it may begin another session. */
const signsIn = ({ url }: HttpRequest): boolean => /\/(login2|tokenLogin2|signupAgeCheck1|lti)\/$/.test(url)
const needsToken = (request: HttpRequest): boolean => request.method !== 'GET' && !asksForToken(request)

/** The way of all calls to the service. It proves to the service's own origin that they come from the app. */
export class AuthenticatedClient {
  /** Under the typed clients, which make their calls through it. */
  readonly httpClient = new HttpClient()
  private readonly sessionCookies: SessionCookies
  private csrfToken: string | undefined
  /** Whose session the token belongs to. */
  private userId: string | undefined
  /** Who was signed in here first: what the page holds is theirs, also after their session has ended. */
  private ownerId: string | undefined
  private readonly ends = new Listeners()
  private refreshing: Promise<string> | undefined
  private signingIn: Promise<void> | undefined

  constructor({ sessionCookies }: { sessionCookies: SessionCookies }) {
    this.sessionCookies = sessionCookies
    this.httpClient.addInterceptor((request, send) => this.authenticate(request, send))
  }

  /** Takes up the browser's session, which the service makes if there is none. Answers its token. */
  refreshCSRFToken(): Promise<string> {
    this.refreshing ??= this.askForToken().finally(() => {
      this.refreshing = undefined
    })
    return this.refreshing
  }

  /** Whether the browser holds a user's session. After each refresh of the token that is what the service says. */
  hasAuthenticatedCookie(): boolean {
    return this.sessionCookies.userId !== undefined
  }

  /** Whether somebody has logged in or out in another window since. */
  get hasOtherSession(): boolean {
    return this.userId !== this.sessionCookies.userId
  }

  /** Whether the browser holds the session of somebody else than the one whose work this page holds. */
  get hasOtherUser(): boolean {
    const { userId } = this.sessionCookies
    return this.ownerId !== undefined && userId !== undefined && userId !== this.ownerId
  }

  /** Calls back when the service, or another window, has ended the user's session. */
  readonly onSessionEnd = (listener: () => void): (() => void) => this.ends.add(listener)

  /** Answers whether somebody is signed in. Without an answer from the service it fails, and the session stays. */
  async restoreSession(): Promise<boolean> {
    if (!this.hasAuthenticatedCookie()) return false
    await this.refreshCSRFToken()
    return this.hasAuthenticatedCookie()
  }

  /** Ends the session for good. */
  async reset(): Promise<void> {
    const { method, path } = accountCalls.logout
    await this.httpClient.request(Origins.web + path, { method, idempotent: true })
    // Nobody has to be told.
    this.userId = undefined
  }

  private async askForToken(): Promise<string> {
    await this.signingIn
    const { method, path } = accountCalls.csrfToken
    this.ownerId ??= this.sessionCookies.userId
    const { headers } = await this.httpClient.request(Origins.web + path, {
      method,
      idempotent: true,
      timeout: entranceTimeout,
    })
    const token = headers.get(csrfHeader)
    if (!token) throw new Error('The service gave no token for the session')
    this.csrfToken = token
    const hadUser = this.userId !== undefined
    this.userId = this.sessionCookies.userId
    this.ownerId ??= this.userId
    if (hadUser && !this.hasAuthenticatedCookie()) this.ends.call()
    return token
  }

  private async authenticate(request: HttpRequest, send: Send): Promise<Response> {
    // Nobody else may learn the token.
    if (!request.url.startsWith(`${Origins.web}/`)) return send(request)
    // Only changes need it. What else the app asks for at its start need not wait.
    const csrfToken = this.csrfToken ?? (needsToken(request) ? await this.refreshCSRFToken() : undefined)
    if (csrfToken) request.headers.set(csrfHeader, csrfToken)
    const response = await (signsIn(request) ? this.signIn(request, send) : send(request))
    // The session may have ended elsewhere. Whoever hears that nobody is signed in is to find it so.
    if (response.status === 401 && (this.userId ?? this.sessionCookies.userId) && !asksForToken(request))
      await ignored(this.refreshCSRFToken())
    if (response.status !== 403 || !this.mayHaveNewToken(request)) return response

    const newToken = await this.refreshCSRFToken()
    if (newToken === csrfToken) return response
    request.headers.set(csrfHeader, newToken)
    return send(request)
  }

  /** Never beside a request for a token, whose late answer would bring back the cookies of the session before. */
  private async signIn(request: HttpRequest, send: Send): Promise<Response> {
    if (this.refreshing) await ignored(this.refreshing)
    const answer = send(request)
    this.signingIn = ignored(answer)
    return answer
  }

  /**
   * When the user has logged in again in another window, or when a visitor has no session yet. Somebody else's session
   * must not take on what this page sends.
   */
  private mayHaveNewToken(request: HttpRequest): boolean {
    const isFirst = this.csrfToken === undefined && !asksForToken(request)
    return !this.hasOtherUser && (isFirst || needsToken(request))
  }
}
