import type { ServerResponse } from 'node:http'
import type { Values } from '@quavella/qutils/codecs'
import { week } from '@quavella/qutils/durations'
import type { appServiceCalls, PushMessage } from '@quavella/qv_api_client/contract/appServices'
import type { User } from '../accounts/User.ts'
import { ServiceError } from '../requests/ServiceError.ts'
import type { Database } from '../storage/Database.ts'

type Subscription = Values<typeof appServiceCalls.createPushSubscription.fields>

/** Milliseconds. Without a word now and then nobody would notice that a phone has left. */
const beatInterval = 20_000
const mostStreams = 10

/** What users hear of while they look elsewhere. A message waits until the device has taken it. */
export class PushMessages {
  readonly #database: Database
  /** By the device; each with the session that it lives by. */
  readonly #streams = new Map<string, Map<ServerResponse, string>>()
  readonly #beating: NodeJS.Timeout

  constructor(database: Database) {
    this.#database = database
    this.#beating = setInterval(() => this.#beat(), beatInterval).unref()
  }

  /** A device has one subscription, that of the user who signed in on it last. */
  subscribe({ id }: User, { uuid, token, os, deviceType }: Subscription) {
    const known = this.#database.get(
      'SELECT 1 FROM push_subscriptions WHERE uuid = ? AND user_id = ? AND token = ?',
      uuid,
      id,
      token,
    )
    if (known) return
    this.unsubscribe(uuid)
    this.#database.run(
      'INSERT INTO push_subscriptions (uuid, user_id, token, os, device_type) VALUES (?, ?, ?, ?, ?)',
      uuid,
      id,
      token,
      os,
      deviceType,
    )
  }

  /** With all that waits for the device. */
  unsubscribe(uuid: string) {
    this.#database.run('DELETE FROM push_subscriptions WHERE uuid = ?', uuid)
    this.#end(uuid)
  }

  /** Ends the streams that live by these sessions. Whoever has signed in anew on the device comes back. */
  endSessions(ids: ReadonlySet<string>) {
    for (const streams of this.#streams.values()) endThose(streams, (sessionId) => ids.has(sessionId))
  }

  send(user: User, message: Omit<PushMessage, 'id'>) {
    const now = Date.now()
    this.#database.run('DELETE FROM push_messages WHERE created < ?', now - 4 * week)
    for (const { uuid } of this.#devicesOf(user)) {
      this.#database.run(
        'INSERT INTO push_messages (uuid, message, created) VALUES (?, ?, ?)',
        uuid,
        JSON.stringify(message),
        now,
      )
      const streams = this.#streams.get(uuid)
      if (streams?.size) this.#deliver(uuid, [...streams.keys()])
    }
  }

  /** The device with this token, if it may have one more stream. */
  findDevice(user: User, token: string): string {
    const device = this.#database.get<{ uuid: string }>(
      'SELECT uuid FROM push_subscriptions WHERE user_id = ? AND token = ?',
      user.id,
      token,
    )
    if (device && (this.#streams.get(device.uuid)?.size ?? 0) < mostStreams) return device.uuid
    throw new ServiceError('AccessDeniedException', 'Nothing is sent to this device.')
  }

  /** Sends the device what waits and what comes; also what came after `lastId`, if it says what it had last. */
  stream(device: string, sessionId: string, lastId: number | undefined, response: ServerResponse) {
    const streams = this.#streams.get(device) ?? new Map<ServerResponse, string>()
    this.#streams.set(device, streams.set(response, sessionId))
    response.once('close', () => {
      streams.delete(response)
      if (streams.size === 0 && this.#streams.get(device) === streams) this.#streams.delete(device)
    })
    this.#deliver(device, [response], lastId)
  }

  close() {
    clearInterval(this.#beating)
    for (const uuid of this.#streams.keys()) this.#end(uuid)
  }

  #devicesOf({ id }: User): { uuid: string }[] {
    return this.#database.all('SELECT uuid FROM push_subscriptions WHERE user_id = ?', id)
  }

  /** What has left here may not have arrived: a device that comes back says where it stopped. */
  #deliver(uuid: string, streams: Iterable<ServerResponse>, lastId = Number.MAX_SAFE_INTEGER) {
    const waiting = this.#database.all<{ id: number; message: string }>(
      'SELECT id, message FROM push_messages WHERE uuid = ? AND (NOT is_taken OR id > ?) ORDER BY id',
      uuid,
      lastId,
    )
    for (const { id, message } of waiting) {
      const data = JSON.stringify({ id: `${id}`, ...JSON.parse(message) })
      for (const stream of streams) stream.write(`id: ${id}\ndata: ${data}\n\n`)
    }
    this.#database.run('UPDATE push_messages SET is_taken = 1 WHERE uuid = ?', uuid)
  }

  #beat() {
    for (const streams of this.#streams.values()) for (const stream of streams.keys()) stream.write(':\n\n')
  }

  #end(uuid: string) {
    endThose(this.#streams.get(uuid) ?? new Map())
  }
}

/** They take a while to close, and meanwhile nothing may be written to them. */
function endThose(streams: Map<ServerResponse, string>, isMeant = (_sessionId: string) => true) {
  for (const [stream, sessionId] of streams) {
    if (!isMeant(sessionId)) continue
    streams.delete(stream)
    stream.end()
  }
}
