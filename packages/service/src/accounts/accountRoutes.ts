/*
 * Answers the account calls of the contract, from the first token through log-in and sign-up to
 * profile, properties and avatar. Each handler gets the checked input, the request and the shared
 * parts. By then admitRequests has found the session and refused whoever the route is not for, so
 * handlers for users can rely on `user`. Refusals are thrown, which makes the order of steps
 * matter: counts are taken before anything is looked up that the answer would give away.
 */
import { createHmac } from 'node:crypto'
import { accountCalls as calls, csrfHeader } from '@quavella/qv_api_client/contract/account'
import type { AttemptLimit } from '../requests/AttemptLimit.ts'
import { answering } from '../requests/answering.ts'
import { refuse } from '../requests/read.ts'
import { found, ServiceError } from '../requests/ServiceError.ts'
import type { Accounts } from './Accounts.ts'
import type { Captchas } from './Captchas.ts'
import { countries } from './countries.ts'
import { drawAvatar } from './drawAvatar.ts'
import type { Entrance } from './Entrance.ts'
import type { PasswordGuard } from './PasswordGuard.ts'
import { authTokenOf, experimentIdOf } from './Sessions.ts'
import { signupErrors } from './signupRules.ts'
import { describeSelf } from './User.ts'

interface AccountParts {
  readonly accounts: Accounts
  readonly passwords: PasswordGuard
  readonly entrance: Entrance
  readonly captchas: Captchas
  /** Makes what partners know a user by. */
  readonly partnerKey: string
  /** By the visitor's network, as `signups` is. */
  readonly namesAskedFor: AttemptLimit
  readonly signups: AttemptLimit
}

const toUsers = answering<AccountParts>()
/**
 * Anybody can send to these routes, so a body may have at most 16 KiB.
 */
const toAnybody = answering<AccountParts>({ bodyLimit: 16_384, config: { access: 'anybody' } })

/** What the app asks for before anybody has set it. */
const firstProperties = new Map([['favouriteLoops', '{}']])

export const accountRoutes = [
  answering<AccountParts>({ config: { access: 'anybody', tokenOptional: 'always' } })(
    calls.csrfToken,
    async (_, request, { entrance }, reply) => {
      // This is where a visitor first gets a token, so none can be asked for. It is derived from
      // the secret of the session and stays the same as long as that does.
      reply.header(csrfHeader, authTokenOf(entrance.welcome(request, reply)))
      return {}
    },
  ),

  toAnybody(calls.login, async ({ email, password }, request, { accounts, passwords, entrance }, reply) => {
    const user = accounts.find(email)
    // Asked even when there is no such user, with the typed name and no hash, so that unknown
    // names count as tries too and do not show by a quicker answer.
    const isRight = await passwords.isRight({
      network: request.network,
      name: user?.username ?? email,
      password,
      // A function instead of the hash itself, so that the guard can read what is stored at the
      // time it needs it. A password replaced during the check must not let the old one in.
      readHash: () => user && accounts.passwordOf(user),
      device: user && entrance.findDevice(request, user),
    })
    if (!isRight || !user) {
      throw new ServiceError('LoginRequiredException', 'There is no account with this name and password.')
    }
    entrance.signIn(request, reply, user)
    return {}
  }),

  answering<AccountParts>({ config: { access: 'anybody', tokenOptional: 'signed out' } })(
    calls.logout,
    async (_, request, { entrance }, reply) => {
      entrance.signOut(request, reply)
      return {}
    },
  ),

  toAnybody(calls.loginAccountExists, async ({ loginName }, { network }, { accounts, namesAskedFor }) => {
    // Comes first, since a refusal after the search would be too late to hide its result.
    namesAskedFor.take(network)
    return accounts.find(loginName) !== undefined
  }),

  toAnybody(calls.captcha, async (_, { session }, { captchas }, reply) => {
    if (!session) throw new ServiceError('AccessDeniedException', 'The picture belongs to a session.')
    // Each picture replaces the one before, so a cached one would show a text that is no longer
    // right.
    return reply.header('Cache-Control', 'no-store').type('image/png').send(captchas.draw(session))
  }),

  toAnybody(calls.captchaQuestion, async ({ language }, { session }, { captchas }, reply) => {
    if (!session) throw new ServiceError('AccessDeniedException', 'The question belongs to a session.')
    reply.header('Cache-Control', 'no-store')
    return captchas.ask(session, language)
  }),

  toAnybody(calls.signup, async ({ captchaCode, ...fields }, request, parts, reply) => {
    const { accounts, entrance, captchas, namesAskedFor, signups } = parts
    // Mistakes in the fields are told first and cost nothing, neither a name nor a try at the
    // captcha.
    refuse(signupErrors(fields))
    // The next answer tells whether the address has an account, so it counts as a name asked for.
    namesAskedFor.take(request.network)
    const taken = { email: ['There is an account with this address.'] }
    if (accounts.find(fields.email)) refuse(taken)
    if (!request.session || !captchas.use(request.session, captchaCode)) {
      refuse({ captchaCode: ['This is not the right answer.'] })
    }
    // Counted only after a right answer, so mistakes do not use up the sign-ups of a network.
    signups.take(request.network)
    const user = await accounts.create({ ...fields, country: fields.countryCode })
    // There may be no user although the address was free above: another sign-up can take it during
    // the wait.
    if (user) {
      console.log(`User ${user.id} has signed up.`)
      // The address was the visitor's own, so asking for it is not held against the network.
      namesAskedFor.giveBack(request.network)
      entrance.signIn(request, reply, user)
    } else refuse(taken)
    return {}
  }),

  toAnybody(calls.countries, async () => countries),

  toUsers(calls.me, async (_, { user, origin }) => describeSelf(user, origin)),

  toUsers(calls.meForPartner, async ({ partnerName }, { user, origin }, { partnerKey }) => {
    // Hashing a text such as "ga4 7" gives one partner the same value each time and another
    // partner a different one. A change to the key or to this text would make every user a
    // stranger to all partners.
    const hash = createHmac('sha256', partnerKey).update(`${partnerName} ${user.id}`)
    return { ...describeSelf(user, origin), encryptedPartnerUid: hash.digest('hex') }
  }),

  toAnybody(calls.userDetails, async (_, { session, origin }) => ({
    user: session?.user ? describeSelf(session.user, origin) : null,
    experimentSessionId: session ? experimentIdOf(session) : '',
    authenticity_token: '',
    ps: '',
    features: [],
  })),

  toUsers(calls.userProperty, async ({ propertyKey }, { user }, { accounts }) => {
    // A stored value comes before the default, and a property with neither is refused as not
    // found.
    const value = accounts.property(user, propertyKey) ?? firstProperties.get(propertyKey)
    return { propertyKey, propertyValue: found(value, `The property ${propertyKey} is not set.`) }
  }),

  toUsers(calls.setUserProperty, async ({ propertyKey, propertyValue }, { user }, { accounts }) => {
    accounts.setProperty(user, propertyKey, propertyValue)
    return {}
  }),

  toUsers(calls.avatar, async ({ id }, _, { accounts }, reply) => {
    const user = found(accounts.get(id), 'There is no such user.')
    // The browser may keep the picture for five minutes, so a changed name can show late. The
    // policy keeps an SVG that is opened as a page from loading or running anything.
    return reply
      .header('Cache-Control', 'private, max-age=300')
      .header('Content-Security-Policy', "default-src 'none'")
      .type('image/svg+xml')
      .send(drawAvatar(user))
  }),
]
