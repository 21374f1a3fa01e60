import { isIP } from 'node:net'
import { oneOf, or, record } from '@quavella/qutils/codecs'
import { line, type SigninProvider, signinProvider } from '@quavella/qv_api_client/contract/fields'
import type { FastifyRequest } from 'fastify'
import { read } from '../requests/read.ts'
import { ServiceError } from '../requests/ServiceError.ts'
import { type Choices, readChoices } from '../settings/readChoices.ts'
import { isLocalAddress, isLocalName } from '../settings/Settings.ts'
import { clientOf } from './outsideProviders.ts'
import type { ProviderAccount, SigninProviders } from './SigninProviders.ts'

/** The one app that the providers know. */
export const signinClientId = 'quavella-studio'

/** The page that tells the app what a provider has answered. */
interface ReturnPage {
  readonly path: string
  /** Where it finds what it is given. */
  readonly sign: '#' | '?'
}

const returnPages: Readonly<Record<SigninProvider, ReturnPage>> = {
  googleplus: { path: '/signin/return', sign: '#' },
  apple: { path: '/apple-id-callback/', sign: '#' },
  facebook: { path: '/signin/return', sign: '#' },
  microsoft: { path: '/msconnect/login', sign: '?' },
}
export const returnPaths = new Set(Object.values(returnPages).map(({ path }) => path))

const question = record({ client_id: oneOf(signinClientId), redirect_uri: line, state: or(line, '') })

export const providerOf = ({ params }: FastifyRequest): SigninProvider =>
  read(signinProvider, (params as { provider: string }).provider)

/** An app's question who somebody is. */
interface Authorization {
  readonly provider: SigninProvider
  /** Proves to the app that the answer is one to its own question. */
  readonly state: string
  readonly origin: string
}

/**
 * Whether the pages that stand in for the providers may serve somebody: only at this machine itself. Whoever came from
 * elsewhere could make an account there in anybody's name.
 */
const hasStandIns = ({ ip, hostname }: FastifyRequest): boolean => isLocalAddress(ip) && isLocalName(hostname)

/** These lead nobody back to an address in numbers, or to a name that only the network at home knows. */
const websitesOnly: readonly SigninProvider[] = ['googleplus', 'apple']

const mayLeadBack = (provider: SigninProvider, { hostname }: FastifyRequest): boolean =>
  isLocalName(hostname) ||
  !websitesOnly.includes(provider) ||
  (isIP(hostname) === 0 && !hostname.endsWith('.local'))

/** The page where somebody begins who signs in with a provider; none where that isn't set up. */
export function findWay(
  provider: SigninProvider,
  request: FastifyRequest,
  choices: Choices,
): string | undefined {
  if (clientOf(provider, choices)) {
    return mayLeadBack(provider, request) ? `/signin/${provider}/ask` : undefined
  }
  return hasStandIns(request) ? `/signin/${provider}/authorize` : undefined
}

/** Refuses whoever isn't the app, and never sends anybody to a page that isn't its own. */
export function readAuthorization(
  provider: SigninProvider,
  request: FastifyRequest,
  dataFolder: string,
): Authorization {
  const { query, origin, url } = request
  if (findWay(provider, request, readChoices(dataFolder)) !== url.replace(/\?.*/, '')) {
    throw new ServiceError('AccessDeniedException', 'This way in isn’t set up here.')
  }
  const { redirect_uri, state } = read(question, query)
  if (redirect_uri === origin + returnPages[provider].path) return { provider, state, origin }
  throw new ServiceError('BadRequestException', 'The address to return to is not one of the app.')
}

/** What each provider tells the app. */
function describeGrant(account: ProviderAccount, providers: SigninProviders): Record<string, string> {
  const token = providers.grant(account)
  switch (account.provider) {
    case 'apple':
      return { code: token, id_token: providers.identify(account, 'app') }
    case 'microsoft':
      return { code: token }
    default:
      return { access_token: token, user_id: account.id }
  }
}

/** The address that answers the app: with an account, or with a refusal. */
export function answerTo(
  { provider, state, origin }: Authorization,
  account: ProviderAccount | undefined,
  providers: SigninProviders,
): string {
  const { path, sign } = returnPages[provider]
  const answer = account ? describeGrant(account, providers) : { error: 'access_denied' }
  return `${origin}${path}${sign}${new URLSearchParams({ provider, ...answer, state })}`
}
