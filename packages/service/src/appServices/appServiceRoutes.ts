/*
 * Answers what an app asks beside its documents and sign-in: settings, flags, permissions, logs
 * and push messages. `answering` ties a call of the contract to a handler, which gets the input
 * that was read, the request and the shared `AppServiceParts`, and gives back the answer. Refusals
 * are thrown as `ServiceError`. The push stream is the exception: it registers its own route,
 * because its response stays open and is written to directly.
 */
import { createPublicKey, sign } from 'node:crypto'
import { maskSecrets } from '@quavella/qlogger/maskSecrets'
import { record } from '@quavella/qutils/codecs'
import { day } from '@quavella/qutils/durations'
import {
  apiKeyHeader,
  appServiceCalls as calls,
  type PermissionClaims,
  pushStreamPath,
  type UsageEvent,
  usageEvents,
} from '@quavella/qv_api_client/contract/appServices'
import { id, type SigninProvider } from '@quavella/qv_api_client/contract/fields'
import type { FastifyInstance } from 'fastify'
import type { Accounts } from '../accounts/Accounts.ts'
import { type Session, sessionIdOf } from '../accounts/Sessions.ts'
import { makeWebToken } from '../accounts/webTokens.ts'
import type { Conversations } from '../messages/Conversations.ts'
import type { PushMessages } from '../messages/PushMessages.ts'
import { answering } from '../requests/answering.ts'
import { read } from '../requests/read.ts'
import { ServiceError } from '../requests/ServiceError.ts'
import { readChoices } from '../settings/readChoices.ts'
import { findWay, signinClientId } from '../signin/authorization.ts'
import type { FeatureFlags } from './FeatureFlags.ts'
import type { SizedLog } from './SizedLog.ts'

interface AppServiceParts {
  /**
   * Where `readChoices` looks for `settings.json`.
   */
  readonly dataFolder: string
  readonly accounts: Accounts
  readonly flags: FeatureFlags
  readonly conversations: Conversations
  readonly pushMessages: PushMessages
  readonly errorLog: SizedLog
  readonly eventLog: SizedLog
  /** Signs permissions; PEM, RSA. */
  readonly permissionsKey: string
  /** Known to everybody: it only tells the app from others. */
  readonly appKey: string
}

/** Milliseconds; a device with a wrong clock may send anything. */
const oldestEvent = -365 * day

/**
 * Gives the event's tuple names and turns its age into a time by the service's clock. Ages count
 * backwards, so -5000 becomes five seconds ago; 60000 would lie in the future and becomes now, and
 * anything below `oldestEvent` becomes a year ago.
 */
const describeEvent = ([event, action, label, value, data, age, projectId]: UsageEvent) => ({
  event,
  action,
  label,
  value,
  data,
  at: new Date(Date.now() + Math.min(0, Math.max(oldestEvent, age))).toISOString(),
  projectId,
})

const toUsers = answering<AppServiceParts>()
/**
 * Handlers made with this may run without a user, so they read `session?.user?.id`; those of
 * `toUsers` use `user` unchecked.
 */
const toAnybody = answering<AppServiceParts>({ config: { access: 'anybody' } })

export const appServiceRoutes = [
  toAnybody(calls.settings, async (_, request, { dataFolder, permissionsKey }) => {
    // Taken from the request, so that the addresses in the answer suit the host by which the app
    // came.
    const { origin, hostname, protocol, port } = request
    const tls = protocol === 'https'
    // Read again for each call, so a changed file counts without a restart; a file that cannot be
    // used makes the call fail.
    const chosen = readChoices(dataFolder)
    const provider = (name: SigninProvider) => {
      const way = findWay(name, request, chosen)
      return way ? { clientId: signinClientId, authorizeUrl: origin + way } : null
    }
    // A request without a port gets the default of its protocol, 443 with TLS and 80 without. The
    // public key is derived from the signing key, so the two cannot drift apart.
    return {
      webOrigin: origin,
      staticOrigin: `${origin}/static`,
      storageOrigin: origin,
      realtime: { endpoint: hostname, port: port ?? (tls ? 443 : 80), tls },
      permissionsPublicKey: publicKeyOf(permissionsKey),
      providers: {
        googleplus: provider('googleplus'),
        apple: provider('apple'),
        facebook: provider('facebook'),
        microsoft: provider('microsoft'),
      },
      staffEmailDomain: chosen.staffEmailDomain ?? '@staff.invalid',
      surveys: { nativeRating: `${origin}/survey/rating`, nativeLeaveFeedback: `${origin}/survey/leave` },
      communityUrl: chosen.communityUrl ?? `${origin}/community`,
      storeUrl: `${origin}/update`,
      supportHost: chosen.supportHost ?? null,
      errorTrackingDsn: chosen.errorTrackingDsn ?? null,
      analyticsUrl: chosen.analyticsUrl ?? null,
      marketingUrl: chosen.marketingUrl ?? null,
    }
  }),

  toAnybody(calls.secrets, async (_, _request, { appKey }) => ({ fidelio: { api_key: appKey } })),

  toAnybody(calls.minimumVersion, async (_, _request, { dataFolder }) => ({
    android: readChoices(dataFolder).minimumVersion ?? '0.0.0',
  })),

  toAnybody(calls.reportBug, async ({ version, message, os, uptime }, { session }, { errorLog }) => {
    errorLog.add([{ userId: session?.user?.id, version, message: maskSecrets(message), os, uptime }])
    return {}
  }),

  toAnybody(calls.logEvents, async (_, { body, session }, { eventLog }) => {
    // The body is read here as a list of tuples, and nothing is logged unless all of it can be
    // read.
    const events = read(usageEvents, body).map(describeEvent)
    eventLog.add(events.map((event) => ({ userId: session?.user?.id, ...event })))
    return {}
  }),

  toUsers(calls.permissions, async ({ permissions }, { user }, { accounts, permissionsKey }) => {
    // Permissions that the user lacks are left out rather than refused, so the list may come back
    // empty. `exp` is in whole seconds: at 1700000000500 ms it is 1700003600, an hour later.
    const claims: PermissionClaims = {
      userId: user.id,
      permissions: permissions.filter((permission) => accounts.hasPermission(user, permission)),
      exp: Math.floor(Date.now() / 1000) + 3600,
    }
    // RS256 means RSA with SHA-256, so the header and the digest have to change together.
    return makeWebToken({ alg: 'RS256' }, claims, (content) => sign('sha256', content, permissionsKey))
  }),

  toAnybody(calls.flags, async (_, { headers }, { flags, appKey }) => {
    // Node gives header names in lower case, so `apiKeyHeader` has to be lower case too.
    if (headers[apiKeyHeader] === appKey) return flags.all()
    throw new ServiceError('AccessDeniedException', `The header ${apiKeyHeader} is not that of the app.`)
  }),

  toUsers(calls.createPushSubscription, async (subscription, { user }, { pushMessages }) => {
    pushMessages.subscribe(user, subscription)
    return {}
  }),

  answering<AppServiceParts>({ config: { access: 'anybody', tokenOptional: 'signed out' } })(
    calls.deletePushSubscription,
    async ({ uuid }, _request, { pushMessages }) => {
      pushMessages.unsubscribe(uuid)
      return {}
    },
  ),

  streamPushMessages,

  toUsers(calls.conversationStatus, async (_, { user }, { conversations }) => ({
    numUnread: conversations.countUnread(user),
  })),
]

/** Goes on for as long as the app listens. */
function streamPushMessages(service: FastifyInstance, { pushMessages }: AppServiceParts) {
  // Fastify would otherwise add a HEAD route that runs this same handler and opens a stream.
  service.get(
    pushStreamPath,
    { exposeHeadRoute: false },
    async ({ query, headers, user, session }, reply) => {
      // Pages of other ports get the cookies too, and would take messages away that they cannot read.
      if ((headers['sec-fetch-site'] ?? 'same-origin') !== 'same-origin') {
        throw new ServiceError('AccessDeniedException', 'Only the app may listen.')
      }
      // Whatever can be refused comes before `hijack`: after it Fastify no longer sends an answer,
      // not even for an error.
      const { token } = read(record({ token: id }), query)
      const device = pushMessages.findDevice(user, token)
      reply.hijack()
      reply.raw.writeHead(200, { 'Content-Type': 'text/event-stream', 'Cache-Control': 'no-store' })
      // Lets the app see the stream open before there is a first message.
      reply.raw.flushHeaders()
      // Browsers send this header when they reconnect. "42" gives 42; a missing header, "0" or
      // something that is no number gives undefined.
      const lastId = Number(headers['last-event-id']) || undefined
      pushMessages.stream(device, sessionIdOf(session as Session), lastId, reply.raw)
    },
  )
}

/**
 * Node derives the public half from a private PEM, so no second key has to be configured.
 */
const publicKeyOf = (privateKey: string): string =>
  createPublicKey(privateKey).export({ type: 'spki', format: 'pem' }).toString()
