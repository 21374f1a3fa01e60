import { createServer } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { interactionPolicy, Provider } from 'oidc-provider'
import type { Certificate } from '../settings/Settings.ts'

/** Tests put themselves in its place. */
const fetchHere = globalThis.fetch

const anySecret = 'any'

interface Options {
  readonly issuer: string
  readonly clientId: string
  /** Any secret is right when there is none. */
  readonly clientSecret?: string
  readonly returnAddress: string
  /** What it tells of whoever signs in. */
  readonly claims: { readonly sub: string; readonly [name: string]: unknown }
}

/** A provider of OpenID Connect on this machine, under the name of a real one. Whoever comes is let in at once. */
export class OutsideProvider {
  readonly #options: Options
  readonly #server = createServer()

  constructor(options: Options) {
    const { issuer, clientId, clientSecret = anySecret, returnAddress, claims } = options
    this.#options = options
    const policy = interactionPolicy.base()
    policy.add(new interactionPolicy.Prompt({ name: 'select_account', requestable: true }))
    const provider = new Provider(issuer, {
      interactions: { policy },
      clients: [
        {
          client_id: clientId,
          client_secret: clientSecret,
          redirect_uris: [returnAddress],
          token_endpoint_auth_method: 'client_secret_post',
        },
      ],
      conformIdTokenClaims: false,
      claims: { openid: Object.keys(claims), email: [], profile: [], name: [] },
      pkce: { required: () => true },
      features: { devInteractions: { enabled: false } },
      findAccount: async (_, accountId) => ({ accountId, claims: async () => claims }),
      async loadExistingGrant({ oidc }) {
        const grant = new oidc.provider.Grant({ clientId, accountId: claims.sub })
        grant.addOIDCScope('openid email profile name')
        await grant.save()
        return grant
      },
    })
    provider.proxy = true
    const answer = provider.callback()
    this.#server.on('request', (request, response) => {
      // It parts its windows from those that open them, as some do.
      response.setHeader('Cross-Origin-Opener-Policy', 'same-origin')
      if (!request.url?.startsWith('/interaction/')) return void answer(request, response)
      return void provider.interactionFinished(request, response, {
        login: { accountId: claims.sub },
        select_account: {},
      })
    })
  }

  async listen(): Promise<void> {
    await new Promise<void>((resolve) => this.#server.listen(0, '127.0.0.1', resolve))
  }

  /** The port on which browsers that take this machine for the real one find it. */
  async listenToBrowsers(certificate: Certificate): Promise<number> {
    const server = createSecureServer(certificate, (request, response) =>
      this.#server.emit('request', request, response),
    )
    this.#server.on('close', () => server.close())
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
    return (server.address() as AddressInfo).port
  }

  /** Answers what was asked of the real one; undefined when somebody else was asked. */
  async fetch(address: URL, init: RequestInit = {}): Promise<Response | undefined> {
    const { issuer, clientSecret } = this.#options
    if (address.origin !== new URL(issuer).origin) return undefined
    const { port } = this.#server.address() as AddressInfo
    const path = address.pathname.replace(/^.*(?=\/\.well-known\/)/, '')
    const headers = new Headers(init.headers)
    headers.set('x-forwarded-proto', 'https')
    headers.set('x-forwarded-host', address.host)
    let { body = null } = init
    if (body instanceof URLSearchParams && !clientSecret) {
      body = new URLSearchParams([...body])
      body.set('client_secret', anySecret)
    }
    return fetchHere(`http://127.0.0.1:${port}${path}${address.search}`, { ...init, body, headers })
  }

  close() {
    this.#server.close()
    this.#server.closeAllConnections()
  }
}
