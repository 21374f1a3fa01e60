import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { day, minute, week } from '@quavella/qutils/durations'
import { Listeners } from '@quavella/qutils/Listeners'
import { isDiskFull } from '../requests/ServiceError.ts'
import type { Database } from '../storage/Database.ts'
import { type User, userColumns } from './User.ts'

const anonymousLife = week
/** How long somebody counts as having just come in. */
const freshness = 10 * minute
export const sessionLife = 365 * day

export interface Session {
  /** Only the visitor keeps it. */
  readonly secret: string
  /** The hash of the secret, by which the database knows the session. */
  readonly key: Uint8Array
  readonly user: User | undefined
}

/** Names a session to others: nobody gets in with it. */
export const sessionIdOf = ({ key }: Pick<Session, 'key'>): string => Buffer.from(key).toString('base64url')

const keyOf = (secret: string) => createHash('sha256').update(secret).digest()

/** A text of the session for one purpose, from which neither the secret nor another one can be told. */
const derive = ({ secret }: Session, purpose: string) =>
  createHmac('sha256', secret).update(purpose).digest('base64url')

/** What a request must carry besides the cookie, since a browser sends that at the behest of any page. */
export const authTokenOf = (session: Session): string => derive(session, 'requests')

/** Groups what a visitor does for experiments. */
export const experimentIdOf = (session: Session): string => derive(session, 'experiments')

export function isAuthToken(session: Session | undefined, token: unknown): boolean {
  if (!session || typeof token !== 'string') return false
  const expected = Buffer.from(authTokenOf(session))
  const given = Buffer.from(token)
  return given.length === expected.length && timingSafeEqual(given, expected)
}

/** Who is behind a request. Nobody can take over a session with what the database holds. */
export class Sessions {
  /** Gets the ids of sessions that have just ended, whatever ended them: all that lives by them ends as well. */
  readonly ended = new Listeners<ReadonlySet<string>>()
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  find(secret: string): Session | undefined {
    const key = keyOf(secret)
    const row = this.#database.get<User | { id: null }>(
      `SELECT ${userColumns} FROM sessions LEFT JOIN users ON users.id = sessions.user_id WHERE sessions.key = ?`,
      key,
    )
    return row && { secret, key, user: row.id === null ? undefined : row }
  }

  start(user?: User): Session {
    const secret = randomBytes(32).toString('base64url')
    const key = keyOf(secret)
    this.#database.run(
      'INSERT INTO sessions (key, user_id, renewed) VALUES (?, ?, ?)',
      key,
      user?.id ?? null,
      Date.now(),
    )
    return { secret, key, user }
  }

  /** For a session that a provider or a learning platform has just let its user into. */
  vouchFor({ key }: Session) {
    this.#database.run('UPDATE sessions SET vouched = ? WHERE key = ?', Date.now(), key)
  }

  /** Whether the user has come from there a moment ago, and not only somebody who holds their device. */
  isVouchedFor({ key }: Session): boolean {
    const since = Date.now() - freshness
    return (
      this.#database.get('SELECT 1 FROM sessions WHERE key = ? AND vouched > ?', key, since) !== undefined
    )
  }

  /** A full disk keeps nobody out who is in. */
  renew({ key }: Session) {
    try {
      this.#database.run('UPDATE sessions SET renewed = ? WHERE key = ?', Date.now(), key)
    } catch (error) {
      if (!isDiskFull(error as { errcode?: number })) throw error
    }
  }

  isOpen(id: string, userId: number): boolean {
    const row = this.#database.get(
      'SELECT 1 FROM sessions WHERE key = ? AND user_id = ?',
      Buffer.from(id, 'base64url'),
      userId,
    )
    return row !== undefined
  }

  end({ key }: Session) {
    this.#end('DELETE FROM sessions WHERE key = ? RETURNING key', key)
  }

  /** Signs the user out everywhere. */
  endAll({ id }: User) {
    this.#end('DELETE FROM sessions WHERE user_id = ? RETURNING key', id)
  }

  /** Forgets the sessions that their visitors have left behind. */
  endAbandoned() {
    const now = Date.now()
    this.#end(
      'DELETE FROM sessions WHERE renewed < ? OR (renewed < ? AND user_id IS NULL) RETURNING key',
      now - sessionLife,
      now - anonymousLife,
    )
  }

  #end(deletion: string, ...values: (Uint8Array | number)[]) {
    const ended = this.#database.all<Pick<Session, 'key'>>(deletion, ...values)
    if (ended.length > 0) this.ended.call(new Set(ended.map(sessionIdOf)))
  }
}
