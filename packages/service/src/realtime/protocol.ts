import { createCipheriv, randomBytes } from 'node:crypto'
import { isDeeper, isObject } from '@quavella/qutils/json'

/** What a frame asks for or tells. */
export const Action = {
  heartbeat: 0,
  acknowledged: 1,
  refused: 2,
  connected: 4,
  disconnect: 5,
  disconnected: 6,
  close: 7,
  closed: 8,
  error: 9,
  attach: 10,
  attached: 11,
  detach: 12,
  detached: 13,
  presence: 14,
  message: 15,
  sync: 16,
} as const

export const PresenceAction = { present: 1, enter: 2, leave: 3, update: 4 } as const

/** Rights of every attached connection: presence, subscribe, subscribe to presence. */
export const grantedModes = 65536 | 262144 | 524288
/** Set when the members of the channel follow. */
export const hasPresence = 1

/** The client renews its token after 40140 and 40142, and keeps trying after 42910. */
export const errors = {
  badToken: { code: 40140, statusCode: 401, message: 'This token is not valid.' },
  expiredToken: { code: 40142, statusCode: 401, message: 'This token has expired.' },
  notAllowed: { code: 40160, statusCode: 401, message: 'This token does not allow that.' },
  tooManyConnections: { code: 42910, statusCode: 429, message: 'Too many connections.' },
  // Not one about tokens: the client comes back with the old one first, and has its new cookies when that is refused.
  sessionEnded: { code: 80003, statusCode: 503, message: 'The session has ended.' },
  restarting: { code: 80003, statusCode: 503, message: 'The service is stopping.' },
} as const

/** A frame from a client. Nothing but the action has been checked. */
export interface ClientFrame {
  readonly action: number
  readonly [field: string]: unknown
}

export function readFrame(text: string): ClientFrame | undefined {
  try {
    const frame: unknown = JSON.parse(text)
    if (isObject(frame) && typeof frame.action === 'number' && !isDeeper(frame, deepest)) {
      return frame as ClientFrame
    }
  } catch {}
  return undefined
}

/** More than any client needs. */
const deepest = 20

/** The data of a message as the members of a channel read it, who all hold its key. */
export function encrypt(data: unknown, key: Uint8Array): { data: string; encoding: string } {
  const isText = typeof data === 'string'
  const start = randomBytes(16)
  const cipher = createCipheriv('aes-256-cbc', key, start)
  const text = isText ? data : JSON.stringify(data)
  return {
    data: Buffer.concat([start, cipher.update(text, 'utf8'), cipher.final()]).toString('base64'),
    encoding: `${isText ? '' : 'json/'}utf-8/cipher+aes-256-cbc/base64`,
  }
}
