import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import type { Projects } from '../projects/Projects.ts'
import type { RealtimeGrant } from '../realtime/RealtimeConnection.ts'

const life = 60 * 60 * 1000

/** Tokens for the realtime channel of a project. Those of an earlier run are no longer valid; clients then ask anew. */
export class ChannelTokens {
  readonly #projects: Projects
  readonly #secret = randomBytes(32)

  constructor(projects: Projects) {
    this.#projects = projects
  }

  issue(projectId: string, userId: number): string {
    const grant = `${userId}.${projectId}.${Date.now() + life}`
    return `${grant}.${this.#sign(grant).toString('base64url')}`
  }

  /** What a token is good for at this moment, for a user who may have left the project since. */
  read(token: string): RealtimeGrant | 'expired' | undefined {
    const [userId = '', channel = '', end = '', signature = ''] = token.split('.')
    const expected = this.#sign(`${userId}.${channel}.${end}`)
    const given = Buffer.from(signature, 'base64url')
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined
    const expiresAt = Number(end)
    if (expiresAt <= Date.now() || !this.#projects.isMember(channel, Number(userId))) return 'expired'
    return { userId, channel, expiresAt }
  }

  #sign(grant: string): Buffer {
    return createHmac('sha256', this.#secret).update(grant).digest()
  }
}
