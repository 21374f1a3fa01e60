import {
  integer,
  listUpTo,
  object,
  oneOf,
  optional,
  type ReadBy,
  textUpTo,
  tuple,
} from '@quavella/qutils/codecs'
import { answers, get, post } from './call.ts'
import { id, line, type SigninProvider } from './fields.ts'

const permission = oneOf('PENDING_AND_DELETED_CONTENT_VIEW')
export type Permission = ReadBy<typeof permission>
export const appServiceCalls = {
  settings: get('/app/settings.json', {}, answers<AppSettings>()),
  secrets: get('/app/assets/secrets/secrets.json', {}, answers<AppSecrets>()),
  reportBug: post('/api/bug/reportBug1/', {
    version: line,
    message: textUpTo(100_000),
    severity: oneOf('ERROR'),
    details: oneOf(null),
    os: line,
    uptime: integer,
  }),
  /** The whole body is `usageEvents`. */
  logEvents: post('/api/bug/logEvents2nb/', {}),
  minimumVersion: get('/static/mobile-studio/minimum-version.json', {}, answers<MinimumVersion>()),
  /** Answers a signed token (RS256) with `PermissionClaims`. */
  permissions: post(
    '/api/authorization/hasPermissions1/',
    { permissions: listUpTo(10, permission) },
    answers<string>(),
  ),
  flags: post('/api/flags/fetchAll1/', { context: object }, answers<Flags>()),
  createPushSubscription: post('/api/pushnotification/createMobilePushSubscription1', {
    token: id,
    os: oneOf('android'),
    deviceType: oneOf('tablet', 'phone'),
    uuid: id,
  }),
  deletePushSubscription: post('/api/pushnotification/deleteMobilePushSubscription1', { uuid: id }),
  conversationStatus: get('/api/conversation/getStatus1', {}, answers<ConversationStatus>()),
}

/** Server-sent events, each with a `PushMessage`; takes the token of a subscription as `token`. */
export const pushStreamPath = '/api/pushnotification/stream1'

/** The age is in milliseconds, 0 or below: the event happened at the time of the call plus its age. */
const usageEvent = tuple(
  /* category */ line,
  /* action */ optional(line),
  /* label */ optional(line),
  /* value */ optional(integer),
  /* data */ optional(textUpTo(100_000)),
  /* age */ integer,
  /* project */ optional(id),
)
export type UsageEvent = ReadBy<typeof usageEvent>
export const usageEvents = listUpTo(10_000, usageEvent)

/** As what the app asks a provider who somebody is, and where. */
export interface ProviderClient {
  readonly clientId: string
  readonly authorizeUrl: string
}

/** What the app must know of its surroundings before its first call. */
export interface AppSettings {
  readonly webOrigin: string
  readonly staticOrigin: string
  readonly storageOrigin: string
  readonly realtime: { readonly endpoint: string; readonly port: number; readonly tls: boolean }
  /** PEM, SubjectPublicKeyInfo */
  readonly permissionsPublicKey: string
  /** Null for those that aren't set up. */
  readonly providers: Readonly<Record<SigninProvider, ProviderClient | null>>
  readonly staffEmailDomain: string
  readonly surveys: { readonly nativeRating: string; readonly nativeLeaveFeedback: string }
  readonly communityUrl: string
  readonly storeUrl: string
  readonly supportHost?: string | null
  readonly errorTrackingDsn?: string | null
  /** Where outside services for analytics and for messages to users take what they may know. */
  readonly analyticsUrl?: string | null
  readonly marketingUrl?: string | null
}

/** Public in spite of its name: everybody can read it. */
export interface AppSecrets {
  readonly fidelio: { readonly api_key: string }
}

/** Three parts: "1.2.3". */
export interface MinimumVersion {
  readonly android: string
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

export type FlagName = 'mobile-studio-jam-feature' | 'mobile-studio-loop-onboarding'

export type Flags = Readonly<Record<FlagName, { readonly enabled: boolean }>>

export interface PushMessage {
  readonly id: string
  readonly notification?: { readonly title: string; readonly body: string } | null | undefined
  readonly data: Readonly<Record<string, string>>
}

export interface ConversationStatus {
  readonly numUnread: number
}
