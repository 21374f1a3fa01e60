import { type User, userColumns } from '../accounts/User.ts'
import type { Database } from '../storage/Database.ts'

/** By which accounts elsewhere users sign in: at providers, or at learning platforms. */
export class LinkedAccounts {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  /** `subject` is the account's id there. */
  find(issuer: string, subject: string): User | undefined {
    return this.#database.get<User>(
      `SELECT ${userColumns} FROM linked_accounts JOIN users ON users.id = user_id
        WHERE issuer = ? AND subject = ?`,
      issuer,
      subject,
    )
  }

  link(issuer: string, subject: string, user: User) {
    this.#database.run('INSERT INTO linked_accounts VALUES (?, ?, ?)', issuer, subject, user.id)
  }

  /** From now on only the password lets the user in. */
  unlinkAll({ id }: User) {
    this.#database.run('DELETE FROM linked_accounts WHERE user_id = ?', id)
  }
}
