/*
 * Gives the other families their ground: texts kept in `localStorage`, the session cookies and the
 * HTTP client.
 */
import type { StorageApi } from '@quavella/acp/storage/StorageApi'
import { SharedPreferencesStorage } from '@quavella/acp_platform/SharedPreferencesStorage'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { AuthenticatedClient } from '../app/client/AuthenticatedClient.ts'
import { browserSessionCookies, type SessionCookies } from '../app/client/SessionCookies.ts'
import { type FactoriesOf, service } from './Services.ts'

/** The browser and the way to the service. */
export interface PlatformServices {
  AuthenticatedClient: AuthenticatedClient
  HttpClient: HttpClient
  /** Small texts that outlive the app. */
  Preferences: StorageApi<string>
  SessionCookies: SessionCookies
}

export const platformServices: FactoriesOf<PlatformServices> = {
  AuthenticatedClient: service(async () => AuthenticatedClient, 'SessionCookies'),
  // Taken out of `AuthenticatedClient` and not made anew, so whoever uses either one sends
  // requests through the same client.
  HttpClient: async (get) => (await get('AuthenticatedClient')).httpClient,
  Preferences: () => new SharedPreferencesStorage(localStorage),
  // One object for the whole page, so a second container gets the same cookies.
  SessionCookies: () => browserSessionCookies,
}
