import type { ConnectionState, Message, RealtimeProvider } from '@quavella/acp/sync/RealtimeProvider'
import { ApiException } from '@quavella/qapirequest/ApiException'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { Logger } from '@quavella/qlogger/Logger'
import { integer, object, optional } from '@quavella/qutils/codecs'
import type { Json } from '@quavella/qutils/json'
import { ignored } from '@quavella/qutils/promises'
import type { AppSettings } from '@quavella/qv_api_client/contract/appServices'
import { realtimeCalls } from '@quavella/qv_api_client/contract/collaboration'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import type * as Ably from 'ably'
import { Subject } from 'rxjs'
import type { openClient } from './openClient.ts'

const logger = new Logger('AblyRealtimeProvider', { scope: 'ACP' })
const connectionTimeout = 60_000

/** A client and whom it lets into which project. */
interface Entrance {
  readonly client: Ably.RealtimeClient
  readonly userId: string | undefined
  projectId: string
  /** Infinite while it is open. */
  leftAt: number
}

/** Milliseconds in which a client may still hear of its end, which would end the next connection too. */
const farewell = 2000

type Received = Ably.InboundMessage | Ably.PresenceMessage

export class AblyRealtimeProvider implements RealtimeProvider {
  readonly connectionStateStream = new Subject<ConnectionState>()
  readonly channelMessageStream = new Subject<Message>()
  readonly presenceMessageStream = new Subject<Message>()
  private readonly host: AppSettings['realtime']
  private readonly http: HttpClient
  private readonly getUserId: () => string | undefined
  /** That of the latest subscription, also when it failed or has ended. */
  private client: Ably.RealtimeClient | undefined
  /** Each listens to the browser for as long as the page lasts, so that closed ones are opened again. */
  private readonly entrances: Entrance[] = []
  private channel: Ably.RealtimeChannel | undefined
  /** Counts subscriptions and their ends, so that one in the making learns that it is over. */
  private turns = 0

  constructor(host: AppSettings['realtime'], http: HttpClient, getUserId: () => string | undefined) {
    this.host = host
    this.http = http
    this.getUserId = getUserId
  }

  get connectionState(): ConnectionState {
    return this.client?.connection.state ?? 'uninitialized'
  }

  get connectionId(): string | undefined {
    return this.client?.connection.id ?? undefined
  }

  async subscribeToProject(projectId: string, cipherKey: string): Promise<string> {
    const start = performance.now()
    this.leave()
    const turn = this.turns
    // Large, and needed by nobody who has no project open.
    const { openClient } = await import('./openClient.ts')
    this.checkTurn(turn)

    const known = this.reopen(projectId)
    const client = known ?? this.open(openClient, projectId)
    this.client = client
    // The token that it has is for another project.
    if (known) await ignored(known.auth.authorize())
    this.checkTurn(turn)
    try {
      await connect(client.connection)
      await this.listen(client.channels.get(projectId, { cipher: { key: cipherKey } }))
    } catch (error) {
      if (turn === this.turns)
        logger.warn('Unexpected error while subscribing to Ably realtime channel:', error)
      throw error
    }
    const id = client.connection.id ?? ''
    const time = Math.round(performance.now() - start)
    logger.debug(`Ably subscription to ${projectId} done in ${time} ms, connection id ${id}`)
    return id
  }

  async unsubscribe(): Promise<void> {
    const name = this.channel?.name
    this.leave()
    logger.info(name === undefined ? 'Unsubscribed from Ably' : `Unsubscribed from Ably channel ${name}`)
  }

  async enterChannel(data: string): Promise<void> {
    await this.channel?.presence.enter(data)
  }

  async leaveChannel(): Promise<void> {
    await this.channel?.presence.leave()
  }

  async channelHasMultipleConnections(channelName: string): Promise<boolean> {
    try {
      const token = await this.fetchToken(channelName, {})
      const { endpoint, port, tls } = this.host
      const path = pathTo(realtimeCalls.channel.path, { projectId: channelName })
      const { data } = await this.http.request(`${tls ? 'https' : 'http'}://${endpoint}:${port}${path}`, {
        headers: { Authorization: `Bearer ${token}`, Accept: 'application/json' },
        responseType: 'json',
      })
      return countConnections(data) >= 2
    } catch (error) {
      logger.warn('Failed to get channel occupancy:', error)
      return false
    }
  }

  private checkTurn(turn: number): void {
    if (turn !== this.turns) throw new Error('The project was left before it was connected')
  }

  /** None when nobody has left yet, or somebody else has signed in. */
  private reopen(projectId: string): Ably.RealtimeClient | undefined {
    const userId = this.getUserId()
    const latest = performance.now() - farewell
    const entrance = this.entrances.find((one) => one.userId === userId && one.leftAt < latest)
    if (entrance?.client.connection.state !== 'closed') return undefined
    const { client } = entrance
    entrance.leftAt = Number.POSITIVE_INFINITY
    // Its key may have changed.
    client.channels.release(entrance.projectId)
    entrance.projectId = projectId
    return client
  }

  private open(create: typeof openClient, projectId: string): Ably.RealtimeClient {
    const userId = this.getUserId()
    const client = create(this.optionsFor(userId, () => entrance.projectId))
    const entrance: Entrance = { client, userId, projectId, leftAt: Number.POSITIVE_INFINITY }
    this.entrances.push(entrance)
    client.connection.on(({ current }) => {
      if (client !== this.client) return
      logger.info(`Ably connection changed: ${current}`)
      this.connectionStateStream.next(current)
    })
    return client
  }

  /** The host takes the user off the channel when the connection closes. */
  private leave(): void {
    this.turns++
    this.channel = undefined
    const entrance = this.entrances.find(({ client }) => client === this.client)
    if (!entrance || entrance.leftAt < Number.POSITIVE_INFINITY) return
    entrance.leftAt = performance.now()
    entrance.client.close()
  }

  private async listen(channel: Ably.RealtimeChannel): Promise<void> {
    this.channel = channel
    catchFailures(channel)
    const forward = (stream: Subject<Message>, name: string | undefined, message: Received) => {
      if (channel !== this.channel) return
      const sender = senderOf(message)
      if (name && sender) stream.next({ name, data: message.data, sender })
      else logger.warn('Tried to publish a message with missing fields; skipping')
    }
    await Promise.all([
      channel.subscribe((message) => {
        // The content is nobody's business: the channel is encrypted.
        logger.debug(`Received Ably message: ${message.name} ${message.id}`)
        forward(this.channelMessageStream, message.name, message)
      }),
      channel.presence.subscribe(['enter', 'leave', 'present'], (message) =>
        forward(this.presenceMessageStream, message.action, message),
      ),
    ])
  }

  private optionsFor(clientId: string | undefined, getProjectId: () => string): Ably.ClientOptions {
    const { endpoint, port, tls } = this.host
    return {
      authCallback: (params, answer) => {
        this.fetchToken(getProjectId(), params).then(
          (token) => answer(null, token),
          (error) => answer(toRefusal(error), null),
        )
      },
      ...(clientId !== undefined && { clientId }),
      autoConnect: false,
      echoMessages: false,
      useBinaryProtocol: false,
      endpoint,
      ...(tls ? { tlsPort: port } : { port }),
      tls,
      transports: ['web_socket'],
      // Errors only: what the client tells beyond them contains the token.
      logLevel: 1,
      realtimeRequestTimeout: connectionTimeout,
      disconnectedRetryTimeout: 7000,
      // Otherwise the client asks hosts of its maker after 4 s whether there is internet, and without one drops its
      // attempt. Its types lack the option.
      ...{ webSocketSlowTimeout: connectionTimeout },
    }
  }

  private async fetchToken(projectId: string, params: Ably.TokenParams): Promise<string> {
    const path = pathTo(realtimeCalls.authenticate.path, { projectId })
    const { data } = await this.http.request(Origins.web + path, { queryParams: toQuery(params) })
    return readToken(data)
  }
}

/** To enter a channel that is being left attaches it again, and the client leaves the failure of that to nobody. */
function catchFailures(channel: Ably.RealtimeChannel): void {
  const attach = channel.attach.bind(channel)
  channel.attach = () => {
    const attached = attach()
    void ignored(attached)
    return attached
  }
}

/** Connects; fails at once when the client gives up. */
async function connect(connection: Ably.Connection): Promise<void> {
  if (connection.state === 'connected') return
  const { promise, resolve, reject } = Promise.withResolvers<void>()
  const fail = () => reject(connection.errorReason ?? new Error(`The connection is ${connection.state}`))
  connection.once('connected', () => resolve())
  connection.once('failed', fail)
  connection.once('closed', fail)
  const timer = setTimeout(fail, connectionTimeout)
  connection.connect()
  await promise.finally(() => clearTimeout(timer))
}

/** None when any of the message's marks is missing. */
function senderOf({ id, connectionId, clientId, timestamp }: Received): Message['sender'] | undefined {
  const connection = connectionId || id?.split(':')[0]
  return connection && clientId && timestamp ? { userId: clientId, connectionId: connection } : undefined
}

type TokenQuery = Omit<typeof realtimeCalls.authenticate.fields, 'projectId'>

function toQuery({ capability, clientId, nonce, timestamp, ttl }: Ably.TokenParams): Record<string, string> {
  const query: { [Name in keyof TokenQuery]: string | undefined } = {
    capability: typeof capability === 'object' ? JSON.stringify(capability) : capability,
    clientId,
    rnd: nonce,
    timestamp: timestamp === undefined ? undefined : new Date(timestamp).toISOString(),
    ttl: ttl?.toString(),
  }
  const given = Object.entries(query).filter((entry): entry is [string, string] => entry[1] !== undefined)
  return Object.fromEntries(given)
}

/** Its failures don't quote the answer, since they are logged. */
function readToken(answer: string): string {
  try {
    const token: unknown = JSON.parse(answer)
    if (typeof token === 'string') return token
  } catch {}
  throw new TypeError('The answer holds no token')
}

const finalStatuses = [400, 403, 404]

/** The client logs it, so it says no more than it must. After a 403 the client stops, otherwise it tries again. */
function toRefusal(error: Error): Ably.ErrorInfo | string {
  const isFinal = error instanceof ApiException && finalStatuses.includes(error.statusCode)
  return isFinal ? { name: error.name, message: error.name, code: 40300, statusCode: 403 } : error.name
}

function countConnections(channel: Json): number {
  const { occupancy = null } = object.read(object.read(channel).status)
  const { connections } = object.read(object.read(occupancy).metrics)
  return optional(integer).read(connections) ?? 0
}
