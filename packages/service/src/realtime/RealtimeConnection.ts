import { randomBytes } from 'node:crypto'
import type { WebSocket } from 'ws'
import { Action, type errors } from './protocol.ts'

/** What a token stands for. */
export interface RealtimeGrant {
  readonly userId: string
  readonly channel: string
  /** The log-in that it lives by. */
  readonly sessionId: string
  /** Milliseconds since the epoch. */
  readonly expiresAt: number
}

export interface Member {
  readonly action: number
  readonly clientId: string
  readonly connectionId: string
  readonly id: string
  readonly timestamp: number
  readonly data: unknown
  readonly encoding: unknown
}

/** Bytes that may wait for a slow reader before it is cut off. */
const maxBacklog = 4 * 1024 * 1024
const silentBeats = 4

const randomText = () => randomBytes(12).toString('base64url')

/** One client on one socket. A token names one channel, so there is never more than one to attach to. */
export class RealtimeConnection {
  readonly id = randomText()
  readonly key = randomText()
  readonly grant: RealtimeGrant
  readonly #socket: WebSocket
  readonly #query: URLSearchParams
  #beatsWithoutAnswer = 0
  /** The connection's presence in its channel. */
  member: Member | undefined

  constructor(socket: WebSocket, grant: RealtimeGrant, query: URLSearchParams) {
    this.#socket = socket
    this.grant = grant
    this.#query = query
    socket.on('pong', () => {
      this.#beatsWithoutAnswer = 0
    })
  }

  get wantsEcho(): boolean {
    return this.#query.get('echo') !== 'false'
  }

  send(frame: object | string) {
    if (this.#socket.bufferedAmount > maxBacklog) return this.#socket.terminate()
    this.#socket.send(typeof frame === 'string' ? frame : JSON.stringify(frame))
  }

  /** Keeps the client sure of the service, and ends the connection of a client that is gone. */
  beat() {
    if (this.#beatsWithoutAnswer++ === silentBeats) return this.#socket.terminate()
    this.#socket.ping()
    // Scripts of a page see no pings.
    if (this.#query.get('heartbeats') === 'true') this.send({ action: Action.heartbeat })
  }

  close() {
    this.#socket.close(1000)
  }

  /** The client connects anew, with a new token if the error says so. */
  disconnect(error: (typeof errors)[keyof typeof errors]) {
    this.send({ action: Action.disconnected, error })
    this.close()
  }
}
