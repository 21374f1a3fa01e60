import { setTimeout as wait } from 'node:timers/promises'
import type { Database } from '../storage/Database.ts'
import { hashPassword, isPassword } from './passwords.ts'
import { type User, userColumns } from './User.ts'

export interface NewUser {
  readonly email: string
  readonly password: string
  /** ISO 3166, two letters. */
  readonly country: string
  /** yyyy-MM-dd */
  readonly birthDate: string
}

/** The people with an account, and what is kept for each. */
export class Accounts {
  readonly #database: Database
  /** Milliseconds that the latest password took. */
  #checkingTime = 0

  constructor(database: Database) {
    this.#database = database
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

  /** The user with this password. A wrong name takes as long as a wrong password, so that nobody can try names. */
  async authenticate(loginName: string, password: string): Promise<User | undefined> {
    const user = this.find(loginName)
    const row = this.#database.get<{ password: string | null }>(
      'SELECT password FROM users WHERE id = ?',
      user?.id ?? null,
    )
    const start = performance.now()
    const isRight = await isPassword(password, row?.password)
    this.#checkingTime = performance.now() - start
    return isRight ? user : undefined
  }

  /** Takes as long, but no work. */
  async pretendToAuthenticate(): Promise<void> {
    await wait(this.#checkingTime)
  }

  /** Makes a user with a root folder; undefined when the address has an account. */
  async create({ email, password, country, birthDate }: NewUser): Promise<User | undefined> {
    const hash = await hashPassword(password)
    return this.#database.transaction(() => {
      if (this.find(email)) return undefined
      const username = this.#findFreeName(email)
      const now = Date.now()
      const { id } = this.#database.run(
        `INSERT INTO users (username, email, first_name, password, country, birth_date, created)
          VALUES (?1, ?2, ?1, ?3, ?4, ?5, ?6)`,
        username,
        email.trim(),
        hash,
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
      return this.get(id)
    })
  }

  /** A name made from the address, since a sign-up asks for none. It has no "@", so it is never an address. */
  #findFreeName(email: string): string {
    const name = /^[\w.-]+/.exec(email.trim())?.[0].slice(0, 30) ?? 'musician'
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
