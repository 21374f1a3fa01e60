import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { integer, only, type ReadBy, record, text } from '@quavella/qutils/codecs'
import { hour } from '@quavella/qutils/durations'
import type { SigninProvider } from '@quavella/qv_api_client/contract/fields'
import { hashPassword } from '../accounts/passwords.ts'
import { makeWebToken } from '../accounts/webTokens.ts'
import type { Database } from '../storage/Database.ts'

/** Somebody's account at a provider; it is no user of the service. */
export interface ProviderAccount {
  readonly id: string
  readonly provider: SigninProvider
  /** Empty when nobody knows whether it is theirs. */
  readonly email: string
  readonly name: string
}

const columns = 'provider_accounts.id, provider, email, name'

const keyOf = (token: string) => createHash('sha256').update(token).digest()

/** Whom a signed token is for: an app, or the provider's own page. */
type Audience = 'app' | 'page'

const claims = record({
  sub: text,
  aud: text,
  exp: only(integer, 'a time to come', (seconds) => seconds * 1000 > Date.now()),
})

/** The accounts of Google, Apple, Facebook and Microsoft. Those with a password live here, and nowhere else. */
export class SigninProviders {
  readonly #database: Database
  readonly #key: string

  /** The key signs what accounts are known by. */
  constructor(database: Database, key: string) {
    this.#database = database
    this.#key = key
  }

  /** Among those with a password. */
  find(provider: SigninProvider, email: string): ProviderAccount | undefined {
    return this.#database.get<ProviderAccount>(
      `SELECT ${columns} FROM provider_accounts WHERE provider = ? AND email = ? AND password IS NOT NULL`,
      provider,
      email.trim(),
    )
  }

  passwordOf({ id }: ProviderAccount): string | undefined {
    return this.#database.get<{ password: string }>('SELECT password FROM provider_accounts WHERE id = ?', id)
      ?.password
  }

  /** Undefined when the provider has an account with this address. */
  async create(
    account: Omit<ProviderAccount, 'id'> & { readonly password: string },
  ): Promise<ProviderAccount | undefined> {
    const { provider, email, name } = account
    const { changes } = this.#database.run(
      `INSERT INTO provider_accounts (id, provider, email, name, password) VALUES (?, ?, ?, ?, ?)
        ON CONFLICT DO NOTHING`,
      randomBytes(16).toString('hex'),
      provider,
      email.trim(),
      name.trim(),
      await hashPassword(account.password),
    )
    return changes === 1 ? this.find(provider, email) : undefined
  }

  /** Takes in what a provider itself tells of an account of its own. */
  keep(provider: SigninProvider, { id, email, name }: Omit<ProviderAccount, 'provider'>): ProviderAccount {
    return this.#database.get<ProviderAccount>(
      `INSERT INTO provider_accounts (id, provider, email, name) VALUES (?, ?, ?, ?)
        ON CONFLICT (id) DO UPDATE SET email = excluded.email, name = iif(excluded.name = '', name, excluded.name)
        RETURNING ${columns}`,
      // Two providers may give the same id.
      `${provider}-${id}`,
      provider,
      email,
      name,
    ) as ProviderAccount
  }

  /** A token or a code by which an app may sign the account's owner in, once and within an hour. */
  grant({ id }: ProviderAccount): string {
    const token = randomBytes(32).toString('base64url')
    const now = Date.now()
    this.#database.run('DELETE FROM provider_grants WHERE created < ?', now - hour)
    this.#database.run('INSERT INTO provider_grants VALUES (?, ?, ?)', keyOf(token), id, now)
    return token
  }

  /** Whose sign-in a token is good for; looking doesn't use it up. */
  findGranted(provider: SigninProvider, token: string): ProviderAccount | undefined {
    return this.#database.get<ProviderAccount>(
      `SELECT ${columns} FROM provider_grants JOIN provider_accounts ON provider_accounts.id = account_id
        WHERE key = ? AND provider = ? AND created > ?`,
      keyOf(token),
      provider,
      Date.now() - hour,
    )
  }

  useUp(token: string) {
    this.#database.run('DELETE FROM provider_grants WHERE key = ?', keyOf(token))
  }

  /** Tells who somebody is, but signs nobody in. */
  identify({ id, email }: ProviderAccount, aud: Audience, seconds = 3600): string {
    const exp = Math.floor(Date.now() / 1000) + seconds
    return makeWebToken({ alg: 'HS256' }, { sub: id, email, aud, exp }, (content) => this.#sign(content))
  }

  /** The account of a token that `identify` has made for the same audience. */
  readIdentity(provider: SigninProvider, aud: Audience, token: string): ProviderAccount | undefined {
    const [, content = '', payload = '', signature = ''] = /^([\w-]+\.([\w-]+))\.([\w-]+)$/.exec(token) ?? []
    const expected = this.#sign(Buffer.from(content))
    const given = Buffer.from(signature, 'base64url')
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined
    const identity = readClaims(payload)
    if (identity?.aud !== aud) return undefined
    return this.#database.get<ProviderAccount>(
      `SELECT ${columns} FROM provider_accounts WHERE id = ? AND provider = ?`,
      identity.sub,
      provider,
    )
  }

  #sign(content: Buffer): Buffer {
    return createHmac('sha256', this.#key).update(content).digest()
  }
}

function readClaims(payload: string): ReadBy<typeof claims> | undefined {
  try {
    return claims.read(JSON.parse(Buffer.from(payload, 'base64url').toString()))
  } catch {
    return undefined
  }
}
