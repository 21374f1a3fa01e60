import { createHmac } from 'node:crypto'
import {
  accountPaths,
  csrfHeader,
  type MeForPartner,
  type StudioUserDetails,
  sessionCookie,
  signedInCookie,
  type UserProperty,
} from '@quavella/qv_api_client/contract/account'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { AttemptLimit } from '../requests/AttemptLimit.ts'
import { id, integer, oneOf, read, refuse, text, textUpTo } from '../requests/read.ts'
import { ServiceError } from '../ServiceError.ts'
import type { Accounts } from './Accounts.ts'
import type { Captchas } from './Captchas.ts'
import { countries } from './countries.ts'
import { drawAvatar } from './drawAvatar.ts'
import { authTokenOf, experimentIdOf, type Session, type Sessions, sessionLife } from './Sessions.ts'
import { signupErrors } from './signupRules.ts'
import { describeSelf, type User } from './User.ts'

export interface AccountServices {
  readonly accounts: Accounts
  readonly sessions: Sessions
  readonly captchas: Captchas
  /** Makes what partners know a user by. */
  readonly partnerKey: string
}

const cookie = { path: '/', sameSite: 'lax', secure: 'auto', encode: String } as const

function giveCookies(reply: FastifyReply, { secret, user }: Session) {
  const lasting = { ...cookie, maxAge: sessionLife / 1000 }
  const who = user && `userId=${user.id}`
  reply.setCookie(sessionCookie, who ? `${who}&s=${secret}` : `s=${secret}`, { ...lasting, httpOnly: true })
  if (who) reply.setCookie(signedInCookie, who, lasting)
  // It may be left from a session that has ended elsewhere.
  else reply.clearCookie(signedInCookie, cookie)
}

export function accountRoutes(service: FastifyInstance, services: AccountServices) {
  const { accounts, sessions, captchas, partnerKey } = services
  const anybody = { bodyLimit: 16_384, config: { access: 'anybody' } } as const
  const failedLogins = new AttemptLimit(10, 5)
  const failedLoginsOfAddress = new AttemptLimit(100, 5)
  const namesAskedFor = new AttemptLimit(100, 5)
  const signups = new AttemptLimit(100, 60)

  /** Under a new secret, so that nobody who knew the old one gets in. */
  function signIn({ session }: FastifyRequest, reply: FastifyReply, user: User) {
    if (session) sessions.end(session)
    giveCookies(reply, sessions.start(user))
  }

  service.post(
    accountPaths.csrfToken,
    { config: { access: 'anybody', tokenOptional: 'always' } },
    async ({ session }, reply) => {
      if (session) sessions.renew(session)
      const present = session ?? sessions.start()
      giveCookies(reply, present)
      reply.header(csrfHeader, authTokenOf(present))
      return {}
    },
  )

  service.post(accountPaths.login, anybody, async (request, reply) => {
    const { email, password } = read(request.body, { email: text, password: text })
    const account = email.trim().toLowerCase()
    failedLoginsOfAddress.take(request.ip)
    failedLogins.take(account)
    const user = await accounts.authenticate(email, password)
    if (!user) {
      throw new ServiceError('LoginRequiredException', 'There is no account with this name and password.')
    }
    failedLoginsOfAddress.giveBack(request.ip)
    failedLogins.giveBack(account)
    signIn(request, reply, user)
    return {}
  })

  service.post(
    accountPaths.logout,
    { config: { access: 'anybody', tokenOptional: 'signed out' } },
    async ({ session }, reply) => {
      if (session) sessions.end(session)
      for (const name of [sessionCookie, signedInCookie]) reply.clearCookie(name, cookie)
      return {}
    },
  )

  service.post(accountPaths.loginAccountExists, anybody, async ({ body, ip }) => {
    namesAskedFor.take(ip)
    return accounts.find(read(body, { loginName: text }).loginName) !== undefined
  })

  service.get(accountPaths.captcha, anybody, async ({ session }, reply) => {
    if (!session) throw new ServiceError('AccessDeniedException', 'The picture belongs to a session.')
    return reply.header('Cache-Control', 'no-store').type('image/png').send(captchas.draw(session))
  })

  service.post(accountPaths.signup, anybody, async (request, reply) => {
    const { captchaCode, ...fields } = read(request.body, {
      email: textUpTo(254),
      password: text,
      countryCode: text,
      birthDate: text,
      captchaCode: text,
    })
    refuse(signupErrors(fields))
    const taken = { email: ['There is an account with this address.'] }
    if (accounts.find(fields.email)) refuse(taken)
    if (!request.session || !captchas.use(request.session, captchaCode)) {
      refuse({ captchaCode: ['This is not the text of the picture.'] })
    }
    signups.take(request.ip)
    const user = await accounts.create({ ...fields, country: fields.countryCode })
    if (!user) return refuse(taken)
    console.log(`User ${user.id} has signed up.`)
    signIn(request, reply, user)
    return {}
  })

  service.get(accountPaths.countries, anybody, async () => countries)

  service.get(accountPaths.me, async ({ user, origin }) => describeSelf(user, origin))

  service.get(accountPaths.meForPartner, async ({ user, origin, query }): Promise<MeForPartner> => {
    const { partnerName } = read(query, { partnerName: oneOf('ga4', 'braze') })
    const hash = createHmac('sha256', partnerKey).update(`${partnerName} ${user.id}`)
    return { ...describeSelf(user, origin), encryptedPartnerUid: hash.digest('hex') }
  })

  service.get(accountPaths.userDetails, anybody, async ({ session, origin }): Promise<StudioUserDetails> => {
    return {
      user: session?.user ? describeSelf(session.user, origin) : null,
      experimentSessionId: session ? experimentIdOf(session) : '',
      authenticity_token: '',
      ps: '',
      features: [],
    }
  })

  service.get(accountPaths.userProperty, async ({ user, query }): Promise<UserProperty> => {
    const { propertyKey } = read(query, { propertyKey: id })
    const propertyValue = accounts.property(user, propertyKey)
    if (propertyValue !== undefined) return { propertyKey, propertyValue }
    throw new ServiceError('NotFoundException', `The property ${propertyKey} is not set.`)
  })

  service.put(accountPaths.setUserProperty, async ({ user, body }) => {
    const { propertyKey, propertyValue } = read(body, { propertyKey: id, propertyValue: textUpTo(500_000) })
    accounts.setProperty(user, propertyKey, propertyValue)
    return {}
  })

  service.get('/user-assets/avatar/:id.svg', async ({ params }, reply) => {
    const user = accounts.get(read(params, { id: integer }).id)
    if (!user) throw new ServiceError('NotFoundException', 'There is no such user.')
    return reply
      .header('Cache-Control', 'private, max-age=300')
      .header('Content-Security-Policy', "default-src 'none'")
      .type('image/svg+xml')
      .send(drawAvatar(user))
  })
}
