import { HttpClient } from '@quavella/qapirequest/HttpClient'
import type { HttpRequest, Send } from '@quavella/qapirequest/HttpRequest'
import { Origins } from '@quavella/qapirequest/Origins'
import { accountCalls, csrfHeader } from '@quavella/qv_api_client/contract/account'
import type { SessionCookies } from './SessionCookies.ts'

/** The way of all calls to the service's own origin: they bear the session's token. */
export class AuthenticatedClient {
  /** Under the typed clients, which make their calls through it. */
  readonly httpClient = new HttpClient()
  private readonly sessionCookies: SessionCookies
  private csrfToken: string | undefined

  constructor({ sessionCookies }: { sessionCookies: SessionCookies }) {
    this.sessionCookies = sessionCookies
    this.httpClient.addInterceptor((request, send) => this.authenticate(request, send))
  }

  /** Whoever asks first gets a session, signed in or not. */
  async init(): Promise<void> {
    await this.refreshCSRFToken()
  }

  async refreshCSRFToken(): Promise<void> {
    const { method, path } = accountCalls.csrfToken
    const { headers } = await this.httpClient.request(Origins.web + path, { method })
    const token = headers.get(csrfHeader)
    if (!token) throw new Error('The service gave no token for the session')
    this.csrfToken = token
  }

  /** False also when the service cannot be reached. */
  async isLoggedIn(): Promise<boolean> {
    const { path } = accountCalls.me
    return this.httpClient.request(Origins.web + path).then(
      () => true,
      () => false,
    )
  }

  /** Whether the browser holds the session of somebody who signed in. The service may have ended it. */
  hasAuthenticatedCookie(): boolean {
    return this.sessionCookies.isAuthenticated()
  }

  private authenticate(request: HttpRequest, send: Send): Promise<Response> {
    // Nobody else is to see it.
    if (this.csrfToken && request.url.startsWith(`${Origins.web}/`)) {
      request.headers.set(csrfHeader, this.csrfToken)
    }
    return send(request)
  }
}
