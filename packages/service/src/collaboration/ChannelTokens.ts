import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { hour } from '@quavella/qutils/durations'
import type { Sessions } from '../accounts/Sessions.ts'
import type { Projects } from '../projects/Projects.ts'
import type { RealtimeGrant } from '../realtime/RealtimeConnection.ts'

const life = hour

/**
 * Tokens for the realtime channel of a project. They end with the session that asked for them, and with this run of
 * the service; clients then ask anew.
 */
export class ChannelTokens {
  readonly #projects: Projects
  readonly #sessions: Sessions
  readonly #secret = randomBytes(32)

  constructor(projects: Projects, sessions: Sessions) {
    this.#projects = projects
    this.#sessions = sessions
  }

  issue(projectId: string, userId: number, sessionId: string): string {
    const grant = `${userId}.${projectId}.${sessionId}.${Date.now() + life}`
    return `${grant}.${this.#sign(grant).toString('base64url')}`
  }

  /** What a token is good for at this moment, for a user who may have left the project or logged out since. */
  read(token: string): RealtimeGrant | 'expired' | undefined {
    const [userId = '', channel = '', sessionId = '', end = '', signature = ''] = token.split('.')
    const expected = this.#sign(`${userId}.${channel}.${sessionId}.${end}`)
    const given = Buffer.from(signature, 'base64url')
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined
    const expiresAt = Number(end)
    const isGood =
      expiresAt > Date.now() &&
      this.#sessions.isOpen(sessionId, Number(userId)) &&
      this.#projects.isMember(channel, Number(userId))
    return isGood ? { userId, channel, sessionId, expiresAt } : 'expired'
  }

  #sign(grant: string): Buffer {
    return createHmac('sha256', this.#secret).update(grant).digest()
  }
}
