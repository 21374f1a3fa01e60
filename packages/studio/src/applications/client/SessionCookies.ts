import { signedInCookie } from '@quavella/qv_api_client/contract/account'

/** What the app may know of the session's cookies. The one with the secret is the browser's alone. */
export interface SessionCookies {
  isAuthenticated(): boolean
  /** For a session that the service has ended. */
  forget(): void
}

export const browserSessionCookies: SessionCookies = {
  isAuthenticated: () =>
    document.cookie.split('; ').some((cookie) => cookie.startsWith(`${signedInCookie}=userId=`)),
  forget() {
    // biome-ignore lint/suspicious/noDocumentCookie: the cookie store is asynchronous, and a closing page would lose this
    document.cookie = `${signedInCookie}=; path=/; max-age=0`
  },
}
