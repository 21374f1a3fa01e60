/*
 * Serves the provider's page and the pages to which its answers return. Drawing and submitting
 * both read the authorization from the address first, so a wrong app or return address is refused
 * before anything else happens. A submit gets its account from the cookie, from a password or by
 * making a new one, and answerTo carries the result back to the app. Signing in and creating throw
 * when they fail, so just an account that passed is remembered.
 */
import { oneOf, or } from '@quavella/qutils/codecs'
import { line, type SigninProvider } from '@quavella/qv_api_client/contract/fields'
import type { FastifyReply, FastifyRequest } from 'fastify'
import type { PasswordGuard } from '../accounts/PasswordGuard.ts'
import { signupErrors } from '../accounts/signupRules.ts'
import { html } from '../pages/html.ts'
import { type PageParts, showing } from '../pages/showing.ts'
import type { AttemptLimit } from '../requests/AttemptLimit.ts'
import { refuse } from '../requests/read.ts'
import { ServiceError } from '../requests/ServiceError.ts'
import { answerTo, providerOf, readAuthorization, returnPaths } from './authorization.ts'
import { answerOutsideRoute, askOutsideRoute } from './outsideRoutes.ts'
import type { ProviderAccount, SigninProviders } from './SigninProviders.ts'
import { drawConsent, drawNewAccount, drawSignIn, providerNames } from './signinPages.ts'

const month = 30 * 24 * 60 * 60

/** Remembers an account for the pages of its provider, and for no others. */
const cookie = 'signin_account'
/**
 * The path keeps one cookie for each provider under the same name: that of '/signin/apple/' isn't
 * sent to '/signin/facebook/authorize'. Clearing needs the same path as setting, or the browser
 * would keep the cookie.
 */
const cookieOf = (provider: SigninProvider) =>
  ({ path: `/signin/${provider}/`, sameSite: 'lax', secure: 'auto', httpOnly: true }) as const

interface SigninParts extends PageParts {
  readonly dataFolder: string
  readonly providers: SigninProviders
  readonly passwords: PasswordGuard
  /** By the visitor's network. */
  readonly newAccounts: AttemptLimit
}

const show = showing<SigninParts>()

/** The ways to the providers, and pages that stand in for those that aren't set up. */
export const signinRoutes = [
  askOutsideRoute,
  answerOutsideRoute,

  show({
    path: '/signin/:provider/authorize',
    access: 'anybody',
    show(view, { providers, dataFolder }) {
      const { request } = view
      const provider = providerOf(request)
      // Called for its refusal alone; the result is needed when the form is sent.
      readAuthorization(provider, request, dataFolder)
      const account = findRemembered(request, provider, providers)
      // The presence of the parameter counts, not its value. A remembered account goes before it.
      const isNew = 'new' in (request.query as object)
      const body = account
        ? drawConsent(view, account)
        : (isNew ? drawNewAccount : drawSignIn)(view, provider)
      const title = `Sign in with ${providerNames[provider]}`
      return { title, body: html`<h1 class="headline-medium">${title}</h1>${body}` }
    },
    fields: {
      action: oneOf('continue', 'forget', 'cancel', 'sign in', 'create'),
      email: or(line, ''),
      password: or(line, ''),
      name: or(line, ''),
    },
    async submit({ action, ...sent }, request, parts, reply) {
      const { providers, dataFolder } = parts
      const provider = providerOf(request)
      // The address is read again because a form can be posted without its page ever having been
      // drawn. Doing so before the switch covers cancel too.
      const authorization = readAuthorization(provider, request, dataFolder)
      const fields = { provider, ...sent }
      switch (action) {
        case 'cancel':
          return answerTo(authorization, undefined, providers)
        case 'continue': {
          const account = findRemembered(request, provider, providers)
          // If the cookie no longer gives an account, the visitor returns to this page, which then
          // draws the sign-in form.
          return account ? answerTo(authorization, account, providers) : request.url
        }
        case 'forget':
          reply.clearCookie(cookie, cookieOf(provider))
          return request.url
        default: {
          const account = await (action === 'create' ? create : signIn)(fields, request.network, parts)
          remember(reply, account, providers)
          return answerTo(authorization, account, providers)
        }
      }
    },
  }),

  ...Array.from(returnPaths, (path) =>
    show({
      path,
      access: 'anybody',
      show: () => ({
        title: 'Signed in',
        // Seen only when no window of the app waits for the answer.
        body: html`<h1 class="headline-medium">You may close this window</h1><p>Go on in the app.</p>`,
        script: 'return',
      }),
    }),
  ),
]

const findRemembered = (request: FastifyRequest, provider: SigninProvider, providers: SigninProviders) =>
  providers.readIdentity(provider, 'page', request.cookies[cookie] ?? '')

const remember = (reply: FastifyReply, account: ProviderAccount, providers: SigninProviders) =>
  reply.setCookie(cookie, providers.identify(account, 'page', month), {
    ...cookieOf(account.provider),
    maxAge: month,
  })

type Fields = Omit<ProviderAccount, 'id'> & { readonly password: string }

async function signIn(
  { provider, email, password }: Fields,
  network: string,
  { providers, passwords }: SigninParts,
): Promise<ProviderAccount> {
  const account = providers.find(provider, email)
  const readHash = () => account && providers.passwordOf(account)
  const isRight = await passwords.isRight({ network, name: `${provider} ${email}`, password, readHash })
  if (account && isRight) return account
  throw new ServiceError('AccessDeniedException', 'There is no account with this address and password.')
}

async function create(
  fields: Fields,
  network: string,
  { providers, newAccounts }: SigninParts,
): Promise<ProviderAccount> {
  const { email, password, name } = fields
  refuse({
    ...(name.trim() === '' && { name: ['Enter your name.'] }),
    ...signupErrors({ email, password }),
  })
  // Taken after the form has been checked, so a missing name or a poor password doesn't count
  // against the network. An address that turns out to be in use does count.
  newAccounts.take(network)
  const account = await providers.create(fields)
  if (!account) refuse({ email: ['There is an account with this address.'] })
  return account as ProviderAccount
}
