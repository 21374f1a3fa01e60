import type { SigninProvider } from './account.ts'

export const appServicePaths = {
  settings: '/app/settings.json',
  secrets: '/app/assets/secrets/secrets.json',
  reportBug: '/api/bug/reportBug1/',
  logEvents: '/api/bug/logEvents2nb/',
  minimumVersion: '/static/mobile-studio/minimum-version.json',
  permissions: '/api/authorization/hasPermissions1/',
  flags: '/api/flags/fetchAll1/',
  createPushSubscription: '/api/pushnotification/createMobilePushSubscription1',
  deletePushSubscription: '/api/pushnotification/deleteMobilePushSubscription1',
  pushStream: '/api/pushnotification/stream1',
  conversationStatus: '/api/conversation/getStatus1',
} as const

/** What the app must know of its surroundings before its first call. */
export interface AppSettings {
  readonly webOrigin: string
  readonly staticOrigin: string
  readonly storageOrigin: string
  readonly realtime: { readonly endpoint: string; readonly port: number; readonly tls: boolean }
  /** PEM, SubjectPublicKeyInfo */
  readonly permissionsPublicKey: string
  readonly providers: Readonly<
    Record<SigninProvider, { readonly clientId: string; readonly authorizeUrl: string }>
  >
  readonly staffEmailDomain: string
  readonly surveys: { readonly nativeRating: string; readonly nativeLeaveFeedback: string }
  readonly communityUrl: string
  readonly storeUrl: string
  readonly supportHost?: string | null
  readonly errorTrackingDsn?: string | null
}

/** Public in spite of its name: everybody can read it. */
export interface AppSecrets {
  readonly fidelio: { readonly api_key: string }
}

export interface BugReport {
  readonly version: string
  readonly message: string
  readonly severity: 'ERROR'
  readonly details: null
  readonly os: string
  readonly uptime: number
}

/** The age is in milliseconds, 0 or below: the event happened at the time of the call plus its age. */
export type UsageEvent = readonly [
  category: string,
  action: string | null,
  label: string | null,
  value: number | null,
  data: string | null,
  age: number,
  projectId: string | null,
]

/** Three parts: "1.2.3". */
export interface MinimumVersion {
  readonly android: string
}

export type Permission = 'PENDING_AND_DELETED_CONTENT_VIEW'

export interface PermissionsRequest {
  readonly permissions: readonly Permission[]
}

/** The claims of the signed token (RS256) that answers a `PermissionsRequest`. */
export interface PermissionClaims {
  readonly userId: number
  readonly permissions: readonly Permission[]
  /** Seconds since the epoch. */
  readonly exp: number
}

/** Sent with the client id of the secrets. */
export const apiKeyHeader = 'x-api-key'

export interface FlagsRequest {
  readonly context: Readonly<Record<string, string | number | boolean | null>>
}

export type FlagName = 'mobile-studio-jam-feature' | 'mobile-studio-loop-onboarding'

export type Flags = Readonly<Record<FlagName, { readonly enabled: boolean }>>

export interface PushSubscription {
  readonly token: string
  readonly os: 'android'
  readonly deviceType: 'tablet' | 'phone'
  readonly uuid: string
}

export interface PushSubscriptionEnd {
  readonly uuid: string
}

export interface PushStreamQuery {
  readonly token: string
}

export interface PushMessage {
  readonly id: string
  readonly notification?: { readonly title: string; readonly body: string } | null
  readonly data: Readonly<Record<string, string>>
}

export interface ConversationStatus {
  readonly numUnread: number
}
