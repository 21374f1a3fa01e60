import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { accountCalls, csrfHeader } from '@quavella/qv_api_client/contract/account'
import type { FastifyInstance, InjectOptions, LightMyRequestResponse } from 'fastify'
import { Accounts } from '../accounts/Accounts.ts'
import { hashPassword } from '../accounts/passwords.ts'
import type { User } from '../accounts/User.ts'
import { createService } from '../main/createService.ts'
import type { Settings } from '../settings/Settings.ts'
import { Database } from '../storage/Database.ts'

export const testPassword = 'correct horse 1'
/** As quick to check as can be: that of a real user takes a processor a third of a second, and 32 MB. */
const testHash = await hashPassword(testPassword, 16)

/** Somebody with a browser: keeps cookies and sends the session's token. */
export class Visitor {
  readonly #service: FastifyInstance
  readonly cookies = new Map<string, string>()
  authToken = ''

  constructor(service: FastifyInstance) {
    this.#service = service
  }

  async request(options: InjectOptions): Promise<LightMyRequestResponse> {
    const response = await this.#service.inject({
      ...options,
      cookies: Object.fromEntries(this.cookies),
      headers: { host: 'localhost:4400', [csrfHeader]: this.authToken, ...options.headers },
    })
    for (const { name, value, expires, maxAge } of response.cookies) {
      if (maxAge === 0 || (expires && expires.getTime() <= Date.now())) this.cookies.delete(name)
      else this.cookies.set(name, value)
    }
    return response
  }

  get(url: string, query: Record<string, string> = {}) {
    return this.request({ method: 'GET', url, query })
  }

  post(url: string, payload?: object) {
    return this.request({ method: 'POST', url, ...(payload && { payload }) })
  }

  put(url: string, payload: object) {
    return this.request({ method: 'PUT', url, payload })
  }

  delete(url: string, query: Record<string, string>) {
    return this.request({ method: 'DELETE', url, query })
  }

  /** As the app does at its start and after each log-in. */
  async refreshToken(): Promise<this> {
    const { headers } = await this.post(accountCalls.csrfToken.path)
    this.authToken = String(headers[csrfHeader])
    return this
  }

  async logIn(email: string, password = testPassword): Promise<LightMyRequestResponse> {
    const response = await this.post(accountCalls.login.path, { email, password })
    await this.refreshToken()
    return response
  }
}

/** A request client with the visitor's session of the moment, as a browser would send it. */
export function clientOf(visitor: Pick<Visitor, 'cookies' | 'authToken'>): HttpClient {
  const client = new HttpClient()
  client.addInterceptor((request, send) => {
    const cookies = [...visitor.cookies].map(([name, value]) => `${name}=${value}`)
    request.headers.set('cookie', cookies.join('; '))
    request.headers.set(csrfHeader, visitor.authToken)
    return send(request)
  })
  return client
}

/** A service on a new data folder for a test. It listens on no port unless told to. */
export class TestStudio {
  readonly folder = mkdtempSync(join(tmpdir(), 'quavella-'))
  readonly service: FastifyInstance
  /** A second connection to the service's records. */
  readonly database: Database

  /** The app is there only for tests that name its folder. */
  constructor(appFolder = this.folder, settings: Partial<Settings> = {}) {
    const hosts = ['localhost', '127.0.0.1']
    this.service = createService({ port: 0, hosts, dataFolder: this.folder, appFolder, ...settings })
    this.database = new Database(this.folder)
  }

  async createUser(name: string): Promise<User> {
    const email = `${name}@example.org`
    const user = new Accounts(this.database).add({ email, country: 'SE', birthDate: '2000-01-01' })
    this.database.run('UPDATE users SET password = ? WHERE email = ?', testHash, email)
    return user as User
  }

  visitor(): Promise<Visitor> {
    return new Visitor(this.service).refreshToken()
  }

  /** A new user, signed in. */
  async signIn(name: string): Promise<Visitor & { readonly user: User }> {
    const user = await this.createUser(name)
    const visitor = await this.visitor()
    await visitor.logIn(user.email)
    return Object.assign(visitor, { user })
  }

  async close() {
    await this.service.close()
    this.database.close()
    rmSync(this.folder, { recursive: true })
  }
}
