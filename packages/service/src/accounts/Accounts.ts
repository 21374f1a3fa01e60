import { randomUUID } from 'node:crypto'
import type { Database } from '../storage/Database.ts'
import { hashPassword } from './passwords.ts'
import { type User, userColumns } from './User.ts'

interface NewUser {
  /** Without one the user has none, and signs in from elsewhere. */
  readonly email?: string
  /** ISO 3166, two letters; empty when it is not known. */
  readonly country: string
  /** yyyy-MM-dd; empty when it is not known. */
  readonly birthDate: string
  /** Made from the address when there is none. */
  readonly name?: string
}

/** What new users begin with. Nobody is made who can't get it. */
interface Present {
  give(user: User): void
}

/** The people with an account, and what is kept for each. */
export class Accounts {
  readonly #database: Database
  readonly #present: Present | undefined

  constructor(database: Database, present?: Present) {
    this.#database = database
    this.#present = present
  }

  get isEmpty(): boolean {
    return this.#database.get('SELECT 1 FROM users') === undefined
  }

  get(id: number): User | undefined {
    return this.#database.get<User>(`SELECT ${userColumns} FROM users WHERE id = ?`, id)
  }

  /** By e-mail address or user name, in any letter case. */
  find(loginName: string): User | undefined {
    return this.#database.get<User>(
      `SELECT ${userColumns} FROM users WHERE email = ?1 OR username = ?1`,
      loginName.trim(),
    )
  }

  /** The hash of the user's password; null for those who sign in from elsewhere. */
  passwordOf(user: User): string | null {
    return (
      this.#database.get<{ password: string | null }>('SELECT password FROM users WHERE id = ?', user.id)
        ?.password ?? null
    )
  }

  async setPassword(user: User, password: string) {
    this.#database.run('UPDATE users SET password = ? WHERE id = ?', await hashPassword(password), user.id)
  }

  rename(user: User, name: string) {
    const { firstName, lastName } = splitName(name)
    this.#database.run(
      'UPDATE users SET first_name = ?, last_name = ? WHERE id = ?',
      firstName,
      lastName,
      user.id,
    )
  }

  /** Makes a user who logs in with a password; undefined when the address has an account. */
  async create({ password, ...user }: NewUser & { readonly password: string }): Promise<User | undefined> {
    const hash = await hashPassword(password)
    return this.#database.transaction(() => {
      const added = this.add(user)
      if (added) this.#database.run('UPDATE users SET password = ? WHERE id = ?', hash, added.id)
      return added
    })
  }

  /** Makes a user with a root folder; undefined when the address has an account. */
  add({ email = '', country, birthDate, name = '' }: NewUser): User | undefined {
    return this.#database.transaction(() => {
      if (email && this.find(email)) return undefined
      const username = this.#findFreeName(email || name)
      const { firstName, lastName } = splitName(name || username)
      const now = Date.now()
      const { id } = this.#database.run(
        `INSERT INTO users (username, email, first_name, last_name, country, birth_date, created)
          VALUES (?, ?, ?, ?, ?, ?, ?)`,
        username,
        email.trim() || `none ${randomUUID()}`,
        firstName,
        lastName,
        country,
        birthDate,
        now,
      )
      this.#database.run(
        'INSERT INTO folders (user_id, name, created) VALUES (?, ?, ?)',
        id,
        'My projects',
        now,
      )
      const user = this.get(id) as User
      this.#present?.give(user)
      return user
    })
  }

  /** Made from the address, since a sign-up asks for no user name. It has no "@", so it is never an address. */
  #findFreeName(text: string): string {
    const name = /^[\w.-]+/.exec(text.trim())?.[0].slice(0, 30) ?? 'musician'
    for (let number = 1; ; number++) {
      const candidate = number === 1 ? name : `${name}${number}`
      if (!this.find(candidate)) return candidate
    }
  }

  property(user: User, name: string): string | undefined {
    const row = this.#database.get<{ value: string }>(
      'SELECT value FROM user_properties WHERE user_id = ? AND name = ?',
      user.id,
      name,
    )
    return row?.value
  }

  setProperty(user: User, name: string, value: string) {
    this.#database.run(
      'INSERT INTO user_properties VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET value = excluded.value',
      user.id,
      name,
      value,
    )
  }

  hasPermission(user: User, name: string): boolean {
    return (
      this.#database.get('SELECT 1 FROM permissions WHERE user_id = ? AND name = ?', user.id, name) !==
      undefined
    )
  }

  setPermission(user: User, name: string, held: boolean) {
    const sql = held
      ? 'INSERT OR IGNORE INTO permissions VALUES (?, ?)'
      : 'DELETE FROM permissions WHERE user_id = ? AND name = ?'
    this.#database.run(sql, user.id, name)
  }
}

/** The last word is the last name. */
function splitName(name: string): { firstName: string; lastName: string } {
  const words = name.trim().split(/\s+/)
  const lastName = words.length > 1 ? (words.pop() ?? '') : ''
  return { firstName: words.join(' '), lastName }
}
