/*
 * Serves WebSocket clients such as Ably's, each bound by its token to one channel. An upgrade
 * request goes through accept to #connect, which reads the token and puts the connection into
 * #connections. Its frames then go to #receive, and an attach frame adds it to #channels, where
 * messages and presence changes find their readers. A connection that ends leaves both collections
 * through #drop, whether the client, the host or a broken socket ended it. A timer pings the
 * connections and ends those whose token has expired.
 */
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { isObject } from '@quavella/qutils/json'
import { type WebSocket, WebSocketServer } from 'ws'
import {
  Action,
  type ClientFrame,
  encrypt,
  errors,
  grantedModes,
  hasPresence,
  PresenceAction,
  readFrame,
} from './protocol.ts'
import { type Member, RealtimeConnection, type RealtimeGrant } from './RealtimeConnection.ts'

interface Occupancy {
  readonly connections: number
  readonly members: number
}

interface ChannelMessage {
  readonly name: string
  readonly data: unknown
  /** The author, and the connection that gets no echo when it is one of the author's. */
  readonly userId: string
  readonly connectionId: string
}

/**
 * Milliseconds. Clients are told to expect a sign of life within three beats, 15 seconds.
 */
const beatInterval = 5000
const maxConnectionsOfUser = 32
/**
 * The HTTP server belongs to the caller, and the host keeps its own set of connections, so ws
 * needs neither. A frame above 65,536 bytes ends its connection.
 */
const serverOptions = { noServer: true, clientTracking: false, maxPayload: 64 * 1024, closeTimeout: 2000 }

/** Channels with presence, for clients that hold a token. Only the service itself publishes messages. */
export class RealtimeHost {
  readonly #readToken: (token: string) => RealtimeGrant | 'expired' | undefined
  readonly #server = new WebSocketServer(serverOptions)
  /**
   * Holds the connections that have not been dropped, attached or not. Frames of a connection that
   * is no longer here are ignored.
   */
  readonly #connections = new Set<RealtimeConnection>()
  readonly #channels = new Map<string, Set<RealtimeConnection>>()
  readonly #beats: NodeJS.Timeout
  #isClosed = false
  /**
   * Counts over all channels, so that no two messages of this host get the same id.
   */
  #published = 0

  constructor(readToken: (token: string) => RealtimeGrant | 'expired' | undefined) {
    this.#readToken = readToken
    // Without unref the timer would keep the process running by itself.
    this.#beats = setInterval(() => this.#beat(), beatInterval).unref()
  }

  /** Takes over the socket of an upgrade request. */
  accept(request: IncomingMessage, socket: Duplex, head: Buffer) {
    // Clients that have just been sent away are back at once.
    if (this.#isClosed) return void socket.destroy()
    const query = new URLSearchParams(request.url?.split('?')[1])
    this.#server.handleUpgrade(request, socket, head, (client) => this.#connect(client, query))
  }

  occupancy(channel: string): Occupancy {
    const connections = [...this.#attached(channel)]
    return { connections: connections.length, members: connections.filter(({ member }) => member).length }
  }

  /**
   * Sends a message, encrypted with the channel's key, to everyone attached but the connection it comes from. It
   * never fails: what the message tells has happened. Those who miss it connect anew, and look for themselves then.
   */
  publish(channel: string, key: Uint8Array, message: ChannelMessage) {
    try {
      this.#send(channel, key, message)
    } catch (error) {
      console.error(`A message to the channel ${channel} could not be sent: ${error}`)
      this.end(channel)
    }
  }

  #send(channel: string, key: Uint8Array, { name, data, userId, connectionId }: ChannelMessage) {
    const attached = [...this.#attached(channel)]
    // Both must match: a connection id with another user's id finds no sender, and then everybody
    // attached is a reader.
    const sender = attached.find(({ id, grant }) => id === connectionId && grant.userId === userId)
    const readers = attached.filter((connection) => connection !== sender || connection.wantsEcho)
    if (readers.length === 0) return
    const senderId = sender?.id ?? 'service'
    const frame = JSON.stringify({
      action: Action.message,
      channel,
      id: `${senderId}:${this.#published++}`,
      connectionId: senderId,
      timestamp: Date.now(),
      messages: [{ name, clientId: userId, ...encrypt(data, key) }],
    })
    for (const reader of readers) reader.send(frame)
  }

  /** Ends a user's connections to a channel, or everybody's. Their clients ask for new tokens. */
  end(channel: string, userId?: string) {
    // Dropping a connection takes it out of the set during the loop, which a JavaScript Set
    // allows.
    for (const connection of this.#connections) {
      const { grant } = connection
      if (grant.channel !== channel || (userId !== undefined && grant.userId !== userId)) continue
      this.#disconnect(connection, errors.expiredToken)
    }
  }

  /** Ends the connections that live by these sessions. Whoever has signed in anew comes back. */
  endSessions(ids: ReadonlySet<string>) {
    for (const connection of this.#connections) {
      if (ids.has(connection.grant.sessionId)) this.#disconnect(connection, errors.sessionEnded)
    }
  }

  close() {
    this.#isClosed = true
    clearInterval(this.#beats)
    for (const connection of this.#connections) connection.disconnect(errors.restarting)
  }

  #connect(socket: WebSocket, query: URLSearchParams) {
    // The socket closes by itself after an error.
    socket.on('error', () => {})
    const grant = this.#readToken(query.get('access_token') ?? '')
    if (grant === undefined || grant === 'expired') {
      const error = grant ? errors.expiredToken : errors.badToken
      socket.send(JSON.stringify({ action: Action.error, error }))
      return socket.close(1000)
    }
    const connection = new RealtimeConnection(socket, grant, query)
    const others = [...this.#connections].filter((other) => other.grant.userId === grant.userId)
    // A client that lost its connection may be back before its old socket is known to be broken.
    const lost = others.find(({ key }) => key === query.get('resume'))
    // Comes before the limit, as ending the lost connection makes the room. Nothing else is
    // carried over, so the client attaches and enters again.
    if (lost) this.#disconnect(lost, errors.expiredToken)
    else if (others.length >= maxConnectionsOfUser) return connection.disconnect(errors.tooManyConnections)
    this.#connections.add(connection)
    socket.on('close', () => this.#drop(connection))
    socket.on('message', (data, isBinary) => {
      const frame = isBinary ? undefined : readFrame(String(data))
      if (!frame) socket.close(1003)
      else if (this.#connections.has(connection)) this.#receive(connection, frame)
    })
    connection.send({
      action: Action.connected,
      connectionId: connection.id,
      connectionDetails: {
        clientId: grant.userId,
        connectionKey: connection.key,
        maxIdleInterval: 3 * beatInterval,
        connectionStateTtl: 120_000,
      },
    })
  }

  /**
   * Answers one frame by its action; an action without a case here gets no answer. A channel of an
   * odd type just fails the strict comparison and counts as a foreign one.
   */
  #receive(connection: RealtimeConnection, frame: ClientFrame) {
    const { channel, msgSerial } = frame
    const isOwnChannel = channel === connection.grant.channel
    switch (frame.action) {
      case Action.heartbeat:
        return connection.send({ action: Action.heartbeat, id: frame.id })
      case Action.close:
        connection.send({ action: Action.closed })
        connection.close()
        return this.#drop(connection)
      case Action.disconnect:
        connection.close()
        return this.#drop(connection)
      case Action.attach:
        if (isOwnChannel) return this.#attach(connection)
        return connection.send({ action: Action.error, channel, error: errors.notAllowed })
      case Action.detach:
        if (isOwnChannel) this.#detach(connection)
        return connection.send({ action: Action.detached, channel })
      case Action.presence:
        if (isOwnChannel && this.#attached(connection.grant.channel).has(connection)) {
          return this.#changePresence(connection, frame)
        }
        return connection.send({ action: Action.refused, msgSerial, count: 1, error: errors.notAllowed })
      case Action.message:
        return connection.send({ action: Action.refused, msgSerial, count: 1, error: errors.notAllowed })
    }
  }

  #attach(connection: RealtimeConnection) {
    const { channel } = connection.grant
    // For a channel without readers this is a new set, which counts for nothing until the next
    // line stores it. Attaching twice adds no second entry but sends the frames again.
    const attached = this.#attached(channel).add(connection)
    this.#channels.set(channel, attached)
    const presence = [...attached].flatMap(({ member }) =>
      member ? [{ ...member, action: PresenceAction.present }] : [],
    )
    // The flag announces the sync frame below, so both hang on the same condition.
    const flags = grantedModes | (presence.length > 0 ? hasPresence : 0)
    connection.send({ action: Action.attached, channel, flags })
    if (presence.length > 0) connection.send({ action: Action.sync, channel, presence })
  }

  #changePresence(connection: RealtimeConnection, { msgSerial, presence }: ClientFrame) {
    // Acknowledged even when the change is then ignored, so the client does not wait for an
    // answer.
    connection.send({ action: Action.acknowledged, msgSerial, count: 1 })
    // Changes that waited in the client come together: the last one tells how things stand.
    const index = Array.isArray(presence) ? presence.length - 1 : -1
    const change: unknown = Array.isArray(presence) ? presence[index] : undefined
    if (!isObject(change)) return
    const isLeaving = change.action === PresenceAction.leave
    // An update by a connection that has not entered counts as an enter.
    const isUpdate = change.action === PresenceAction.update && connection.member !== undefined
    if (isLeaving && !connection.member) return
    // Who and where come from the grant and the connection, not from the frame, so a client cannot
    // enter as somebody else.
    const member = {
      action: isLeaving || isUpdate ? Number(change.action) : PresenceAction.enter,
      clientId: connection.grant.userId,
      connectionId: connection.id,
      id: `${connection.id}:${msgSerial}:${index}`,
      timestamp: Date.now(),
      data: change.data,
      encoding: change.encoding,
    }
    connection.member = isLeaving ? undefined : member
    this.#tellPresence(connection.grant.channel, member)
  }

  #tellPresence(channel: string, member: Member) {
    const frame = JSON.stringify({ action: Action.presence, channel, presence: [member] })
    for (const reader of this.#attached(channel)) reader.send(frame)
  }

  #detach(connection: RealtimeConnection) {
    const { channel } = connection.grant
    const { member } = connection
    connection.member = undefined
    const attached = this.#attached(channel)
    if (member) {
      // Clients take a leave that is no newer than the member's last change for an old one.
      const [id, serial, index] = member.id.split(':')
      // With the id abc:7:0 the leave gets abc:7:1. The connection's id is base64url and has no
      // colon, so the first part of the split is the whole of it.
      this.#tellPresence(channel, {
        ...member,
        action: PresenceAction.leave,
        id: `${id}:${serial}:${Number(index) + 1}`,
        timestamp: Date.now(),
      })
    }
    // Done after the leave has been told, so a client that detaches is sent its own leave too.
    attached.delete(connection)
    if (attached.size === 0) this.#channels.delete(channel)
  }

  /**
   * The empty set is not stored here; #attach does that when it adds somebody.
   */
  #attached(channel: string): Set<RealtimeConnection> {
    return this.#channels.get(channel) ?? new Set()
  }

  #disconnect(connection: RealtimeConnection, error: (typeof errors)[keyof typeof errors]) {
    connection.disconnect(error)
    this.#drop(connection)
  }

  #drop(connection: RealtimeConnection) {
    // Runs again when the socket reports its close; delete then gives false, so the leave is told
    // once.
    if (this.#connections.delete(connection)) this.#detach(connection)
  }

  #beat() {
    const now = Date.now()
    for (const connection of this.#connections) {
      // Expiry is looked at on beats alone, so a connection can outlast its token by up to one
      // interval.
      if (connection.grant.expiresAt <= now) this.#disconnect(connection, errors.expiredToken)
      else connection.beat()
    }
  }
}
