import { createPublicKey, sign } from 'node:crypto'
import {
  type AppSecrets,
  type AppSettings,
  apiKeyHeader,
  appServicePaths,
  type ConversationStatus,
  type MinimumVersion,
  type PermissionClaims,
} from '@quavella/qv_api_client/contract/appServices'
import type { FastifyInstance } from 'fastify'
import type { Accounts } from '../accounts/Accounts.ts'
import {
  id,
  integer,
  listUpTo,
  oneOf,
  optional,
  type Reader,
  Refusal,
  read,
  text,
  textUpTo,
} from '../requests/read.ts'
import { ServiceError } from '../ServiceError.ts'
import type { AppServices } from './AppServices.ts'
import type { SizedLog } from './SizedLog.ts'

export interface AppServiceParts {
  readonly accounts: Accounts
  readonly appServices: AppServices
  readonly errorLog: SizedLog
  readonly eventLog: SizedLog
  /** Signs permissions; PEM, RSA. */
  readonly permissionsKey: string
  /** Known to everybody: it only tells the app from others. */
  readonly appKey: string
}

const encode = (part: object) => Buffer.from(JSON.stringify(part)).toString('base64url')

/** A JSON Web Token (RS256). */
function signToken(claims: object, key: string): string {
  const content = `${encode({ alg: 'RS256', typ: 'JWT' })}.${encode(claims)}`
  return `${content}.${sign('sha256', Buffer.from(content), key).toString('base64url')}`
}

/** Milliseconds; a device with a wrong clock may send anything. */
const oldestEvent = -365 * 24 * 60 * 60 * 1000

const usageEvent: Reader<object> = (value) => {
  if (!Array.isArray(value)) throw new Refusal('A list is expected.')
  const [category, action, label, number, data, age, projectId] = value
  return {
    event: text(category),
    action: optional(text)(action),
    label: optional(text)(label),
    value: optional(integer)(number),
    data: optional(textUpTo(100_000))(data),
    at: new Date(Date.now() + Math.min(0, Math.max(oldestEvent, integer(age)))).toISOString(),
    projectId: optional(id)(projectId),
  }
}

export function appServiceRoutes(service: FastifyInstance, parts: AppServiceParts) {
  const { accounts, appServices, errorLog, eventLog, permissionsKey, appKey } = parts
  const anybody = { config: { access: 'anybody' } } as const
  const publicKey = createPublicKey(permissionsKey).export({ type: 'spki', format: 'pem' }).toString()

  service.get(
    appServicePaths.settings,
    anybody,
    async ({ origin, hostname, protocol, port }): Promise<AppSettings> => {
      const tls = protocol === 'https'
      const provider = (name: string) => ({
        clientId: 'quavella-studio',
        authorizeUrl: `${origin}/signin/${name}/authorize`,
      })
      return {
        webOrigin: origin,
        staticOrigin: `${origin}/static`,
        storageOrigin: origin,
        realtime: { endpoint: hostname, port: port ?? (tls ? 443 : 80), tls },
        permissionsPublicKey: publicKey,
        providers: {
          googleplus: provider('googleplus'),
          apple: provider('apple'),
          facebook: provider('facebook'),
          microsoft: provider('microsoft'),
        },
        // An empty one would make everybody a member of the staff.
        staffEmailDomain: '@staff.invalid',
        surveys: { nativeRating: `${origin}/survey/rating`, nativeLeaveFeedback: `${origin}/survey/leave` },
        communityUrl: `${origin}/community`,
        storeUrl: `${origin}/update`,
      }
    },
  )

  service.get(
    appServicePaths.secrets,
    anybody,
    async (): Promise<AppSecrets> => ({ fidelio: { api_key: appKey } }),
  )

  service.get(
    appServicePaths.minimumVersion,
    anybody,
    async (): Promise<MinimumVersion> => ({ android: '0.0.0' }),
  )

  service.post(appServicePaths.reportBug, anybody, async ({ body, session }) => {
    const report = read(body, { version: text, message: textUpTo(100_000), os: text, uptime: integer })
    errorLog.add([{ userId: session?.user?.id, ...report }])
    return {}
  })

  service.post(appServicePaths.logEvents, anybody, async ({ body, session }) => {
    const { events } = read({ events: body }, { events: listUpTo(10_000, usageEvent) })
    eventLog.add(events.map((event) => ({ userId: session?.user?.id, ...event })))
    return {}
  })

  service.post(appServicePaths.permissions, async ({ body, user }, reply) => {
    const { permissions } = read(body, {
      permissions: listUpTo(10, oneOf('PENDING_AND_DELETED_CONTENT_VIEW')),
    })
    const claims: PermissionClaims = {
      userId: user.id,
      permissions: permissions.filter((permission) => accounts.hasPermission(user, permission)),
      exp: Math.floor(Date.now() / 1000) + 3600,
    }
    return reply.type('application/json').send(JSON.stringify(signToken(claims, permissionsKey)))
  })

  service.post(appServicePaths.flags, anybody, async ({ headers }) => {
    if (headers[apiKeyHeader] === appKey) return appServices.flags()
    throw new ServiceError('AccessDeniedException', `The header ${apiKeyHeader} is not that of the app.`)
  })

  service.post(appServicePaths.createPushSubscription, async ({ body, user }) => {
    const subscription = read(body, {
      uuid: id,
      token: id,
      os: oneOf('android'),
      deviceType: oneOf('tablet', 'phone'),
    })
    appServices.subscribe(user, subscription)
    return {}
  })

  service.post(
    appServicePaths.deletePushSubscription,
    { config: { access: 'anybody', tokenOptional: 'signed out' } },
    async ({ body }) => {
      appServices.unsubscribe(read(body, { uuid: id }).uuid)
      return {}
    },
  )

  service.get(appServicePaths.conversationStatus, async (): Promise<ConversationStatus> => ({ numUnread: 0 }))
}
