import { createHash, randomBytes } from 'node:crypto'
import { hour } from '@quavella/qutils/durations'
import type { Database } from '../storage/Database.ts'
import { type User, userColumns } from './User.ts'

const hours = 1
/** How long the link in a letter is good, in milliseconds. */
export const linkLife = hours * hour
/** The same, for whoever reads the letter. */
export const linkLifeInWords = new Intl.NumberFormat('en', {
  style: 'unit',
  unit: 'hour',
  unitDisplay: 'long',
}).format(hours)

const keyOf = (token: string) => createHash('sha256').update(token).digest()

/** Leave to choose a new password without the old one: once, and as long as the link is good. */
export class PasswordResets {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  allow({ id }: User): string {
    const token = randomBytes(32).toString('base64url')
    const now = Date.now()
    this.#database.run('DELETE FROM password_resets WHERE created < ?', now - linkLife)
    this.#database.run('INSERT INTO password_resets VALUES (?, ?, ?)', keyOf(token), id, now)
    return token
  }

  /** Who has leave; looking doesn't use it up. */
  find(token: string): User | undefined {
    return this.#database.get<User>(
      `SELECT ${userColumns} FROM password_resets JOIN users ON users.id = user_id
        WHERE key = ? AND password_resets.created > ?`,
      keyOf(token),
      Date.now() - linkLife,
    )
  }

  /** All leave of the user ends with the first one that is used. */
  useUp({ id }: User) {
    this.#database.run('DELETE FROM password_resets WHERE user_id = ?', id)
  }
}
