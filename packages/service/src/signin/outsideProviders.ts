import { createHmac, createPrivateKey, type KeyObject, sign } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { line, type SigninProvider } from '@quavella/qv_api_client/contract/fields'
import {
  AuthorizationResponseError,
  authorizationCodeGrant,
  buildAuthorizationUrl,
  ClientSecretPost,
  Configuration,
  calculatePKCECodeChallenge,
  discovery,
  fetchProtectedResource,
  randomNonce,
  randomPKCECodeVerifier,
  randomState,
} from 'openid-client'
import { makeWebToken } from '../accounts/webTokens.ts'
import { type Choices, readChoices } from '../settings/readChoices.ts'
import { SetupError } from '../settings/SetupError.ts'
import type { ProviderAccount } from './SigninProviders.ts'

/** Somebody as a provider knows them. The address is empty unless the provider says that it is theirs. */
export type Person = Omit<ProviderAccount, 'provider'>

type AppleClient = NonNullable<Choices['appleClient']>

/** What ties an answer to its question. Only the browser that asks keeps it. */
export interface Question {
  readonly state: string
  readonly nonce: string
  readonly verifier: string
}

/** Those who speak OpenID Connect. */
const openIdProviders = {
  googleplus: {
    issuer: 'https://accounts.google.com',
    question: { scope: 'openid email profile', prompt: 'select_account' },
    proof: 'email_verified',
  },
  microsoft: {
    issuer: 'https://login.microsoftonline.com/common/v2.0',
    question: { scope: 'openid email profile', prompt: 'select_account' },
    // Anybody with a directory of their own may write any address into it; this says that the domain is theirs.
    proof: 'xms_edov',
  },
  apple: {
    issuer: 'https://appleid.apple.com',
    // Apple gives name and address only in a form.
    question: { scope: 'openid email name', response_mode: 'form_post' },
    proof: 'email_verified',
  },
} as const

/** Its tokens hold nobody's name. It never says whether an address was verified, so it is asked for none. */
const facebook = {
  server: {
    issuer: 'https://www.facebook.com',
    authorization_endpoint: 'https://www.facebook.com/dialog/oauth',
    token_endpoint: 'https://graph.facebook.com/oauth/access_token',
  },
  person: 'https://graph.facebook.com/me?fields=id,name',
  question: { scope: 'public_profile' },
}

/** What a provider says of somebody who didn't want to sign in after all. */
const refusals = ['access_denied', 'user_cancelled_authorize']

/** Seconds that a provider may take to answer. */
const timeoutSeconds = 15

/** Not all write truth in the same way. */
const isTrue = (claim: unknown): boolean => ['true', '1'].includes(String(claim))

/** What whoever runs the service has agreed on with a provider; none where nothing is. */
export const clientOf = (provider: SigninProvider, choices: Choices) =>
  ({
    googleplus: choices.googleClient,
    facebook: choices.facebookClient,
    microsoft: choices.microsoftClient,
    apple: choices.appleClient,
  })[provider]

export function readAppleKey({ keyFile }: AppleClient, dataFolder: string): KeyObject {
  try {
    const key = createPrivateKey(readFileSync(resolve(dataFolder, keyFile)))
    if (key.asymmetricKeyDetails?.namedCurve === 'prime256v1') return key
  } catch {}
  throw new SetupError(`The file ${keyFile}, which settings.json names for Apple, holds no key of Apple.`)
}

/** Apple takes no secret as it is, but something that was signed with it a moment ago. */
function makeAppleSecret(client: AppleClient, dataFolder: string): string {
  const key = readAppleKey(client, dataFolder)
  const now = Math.floor(Date.now() / 1000)
  const claims = {
    iss: client.team,
    sub: client.id,
    aud: openIdProviders.apple.issuer,
    iat: now,
    exp: now + 300,
  }
  return makeWebToken({ alg: 'ES256', kid: client.keyId }, claims, (content) =>
    sign('sha256', content, { key, dsaEncoding: 'ieee-p1363' }),
  )
}

async function connect(provider: SigninProvider, dataFolder: string): Promise<Configuration> {
  const client = clientOf(provider, readChoices(dataFolder))
  if (!client) throw new Error(`There is no client for ${provider}`)
  const secret = 'secret' in client ? client.secret : makeAppleSecret(client, dataFolder)
  const proof = ClientSecretPost(secret)
  if (provider === 'facebook') return new Configuration(facebook.server, client.id, undefined, proof)
  const server = new URL(openIdProviders[provider].issuer)
  return discovery(server, client.id, undefined, proof, { timeout: timeoutSeconds })
}

/** The provider's page for somebody who wants to sign in. From there they come back to the address. */
export async function askOutside(
  provider: SigninProvider,
  returnAddress: string,
  dataFolder: string,
): Promise<{ page: URL; question: Question }> {
  const question = { state: randomState(), nonce: randomNonce(), verifier: randomPKCECodeVerifier() }
  const { state, nonce, verifier } = question
  const page = buildAuthorizationUrl(await connect(provider, dataFolder), {
    ...(provider === 'facebook' ? facebook : openIdProviders[provider]).question,
    redirect_uri: returnAddress,
    state,
    nonce,
    code_challenge: await calculatePKCECodeChallenge(verifier),
    code_challenge_method: 'S256',
  })
  return { page, question }
}

/** Whom the provider has sent back to this address; none when they didn't want to sign in. */
export async function hearOutside(
  provider: SigninProvider,
  address: URL,
  { state, nonce, verifier }: Question,
  dataFolder: string,
): Promise<Person | undefined> {
  const server = await connect(provider, dataFolder)
  server.timeout = timeoutSeconds
  const checks = { expectedState: state, pkceCodeVerifier: verifier }
  try {
    if (provider === 'facebook') {
      const { access_token } = await authorizationCodeGrant(server, address, checks)
      return await askFacebook(server, access_token, dataFolder)
    }
    const tokens = await authorizationCodeGrant(server, address, { ...checks, expectedNonce: nonce })
    const claims = tokens.claims()
    if (!claims) throw new Error('It doesn’t say who it is')
    const isProven = isTrue(claims[openIdProviders[provider].proof])
    return {
      id: claims.sub,
      email: isProven ? String(claims.email ?? '') : '',
      name: String(claims.name ?? readAppleName(address)),
    }
  } catch (error) {
    if (error instanceof AuthorizationResponseError && refusals.includes(error.error)) return undefined
    throw error
  }
}

async function askFacebook(server: Configuration, token: string, dataFolder: string): Promise<Person> {
  const { secret = '' } = clientOf('facebook', readChoices(dataFolder)) as { secret?: string }
  const address = new URL(facebook.person)
  // Shows that the token wasn't taken from somebody else's app.
  address.searchParams.set('appsecret_proof', createHmac('sha256', secret).update(token).digest('hex'))
  const answer = await fetchProtectedResource(server, token, address, 'GET')
  const { id, name } = (await answer.json()) as { id?: string; name?: string }
  if (!id) throw new Error(`Facebook answers ${answer.status}, and not who it is`)
  return { id, name: name ?? '', email: '' }
}

/** Apple tells it beside the token, and only the first time. Whoever signs in can change it on the way. */
function readAppleName({ searchParams }: URL): string {
  try {
    const { firstName = '', lastName = '' } = JSON.parse(searchParams.get('user') ?? '').name
    return line.read(`${firstName} ${lastName}`.trim())
  } catch {
    return ''
  }
}
