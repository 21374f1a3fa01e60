import { signedInCookie } from '@quavella/qv_api_client/contract/cookies'

/** What the app may know of the session. The cookie with the secret is the browser's alone. */
export interface SessionCookies {
  /** Of the user whose session the browser holds. None for a visitor. */
  readonly userId: string | undefined
}

export const browserSessionCookies: SessionCookies = {
  get userId() {
    const prefix = `${signedInCookie}=userId=`
    return document.cookie
      .split('; ')
      .find((cookie) => cookie.startsWith(prefix))
      ?.slice(prefix.length)
  },
}
