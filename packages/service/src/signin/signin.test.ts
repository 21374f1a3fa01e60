/*
 * Plays the whole way in through a provider against one running studio: a visitor posts a form to
 * the provider's page, the answer is read from the redirect, and its codes or tokens go to the
 * app's account calls. Other tests try what must fail, such as used, aged and forged tokens, wrong
 * return addresses and foreign forms. The tests share one database, so the persons differ from
 * test to test; an address used twice would meet the account left by an earlier one.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { accountCalls as calls } from '@quavella/qv_api_client/contract/account'
import { appServiceCalls } from '@quavella/qv_api_client/contract/appServices'
import type { SigninProvider } from '@quavella/qv_api_client/contract/fields'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { afterAll, describe, expect, test } from 'vitest'
import { TestStudio, testPassword, type Visitor } from '../testing/TestStudio.ts'
import { LearningPlatforms } from './LearningPlatforms.ts'

const studio = new TestStudio()
afterAll(() => studio.close())

const origin = 'http://localhost:4400'
const returnPaths = {
  googleplus: '/signin/return',
  facebook: '/signin/return',
  apple: '/apple-id-callback/',
  microsoft: '/msconnect/login',
} as const

/**
 * Changes are spread last, so a test can replace one part of a valid request and leave the others
 * right. The ampersand in the state shows whether it is escaped on the way: a careless join would
 * bring back just 'st'.
 */
function addressOf(provider: SigninProvider, changes: Record<string, string> = {}): string {
  const query = { client_id: 'quavella-studio', redirect_uri: origin + returnPaths[provider], state: 'st&te' }
  return `/signin/${provider}/authorize?${new URLSearchParams({ ...query, ...changes })}`
}

/** Sends a form of the provider's page, and gives what the app is told. */
async function answer(
  visitor: Visitor,
  provider: SigninProvider,
  fields: Record<string, string>,
): Promise<Record<string, string>> {
  // The token comes first so that the fields can replace it, as the test with a stranger's form
  // does.
  const { statusCode, headers } = await visitor.post(addressOf(provider), {
    authtoken: visitor.authToken,
    ...fields,
  })
  // A page that doesn't send the visitor on gives just its status as text, so a refusal compares
  // as { status: '403' }.
  if (statusCode !== 303) return { status: `${statusCode}` }
  const address = new URL(String(headers.location), origin)
  expect(address.origin + address.pathname).toBe(origin + returnPaths[provider])
  // An answer may lie in the query or after the hash, and both are read as one list: '?state=a'
  // and '#code=b' become '?state=a&code=b'.
  return Object.fromEntries(new URLSearchParams(address.search + address.hash.replace('#', '&')))
}

const person = (name: string) => ({ name, email: `${name}@example.org`, password: 'abcdefg1' })
/**
 * Creating an account also leaves the cookie of the provider's page with the visitor, which is why
 * a later 'continue' needs no password.
 */
const register = (visitor: Visitor, provider: SigninProvider, name: string) =>
  answer(visitor, provider, { action: 'create', ...person(name) })

const adult = { email: null, edu: false, acceptTerms: false, countryCode: 'SE', birthDate: '2000-01-01' }
const signUp = (visitor: Visitor, type: SigninProvider, token: string, merge_password?: string) =>
  visitor.post(calls.providerSignup.path, { type, token, merge_password: merge_password ?? null, ...adult })

describe('each provider', () => {
  // The columns are the provider, the field of the answer that signs in, the call that tells
  // whether a user exists, its parameter, and the field of the answer that fills it. For Apple the
  // look-up sends id_token as jwt, while code signs in.
  test.each([
    ['googleplus', 'access_token', calls.signupByProvider.path, 'userId', 'user_id'],
    ['facebook', 'access_token', calls.signupByProvider.path, 'userId', 'user_id'],
    ['apple', 'code', calls.signupByApple.path, 'jwt', 'id_token'],
    ['microsoft', 'code', calls.signupByMicrosoft.path, 'code', 'code'],
  ] as const)('%s: makes a user at first, then signs them in', async (type, token, path, name, reference) => {
    const visitor = await studio.visitor()
    const told = await register(visitor, type, `${type}-ada`)
    expect(told).toMatchObject({ provider: type, state: 'st&te' })
    // For Microsoft this look-up sends the very code that signs up afterwards, so looking must not
    // use it up.
    const exists = async (told: Record<string, unknown>) =>
      (await visitor.get(path, { [name]: String(told[reference]), providerName: type })).json()
    expect(await exists(told)).toEqual({ userExists: false })

    const code = String(told[token])
    // Logging in fails while no user belongs to the account, and the failure must leave the token
    // usable for the sign-up that follows.
    expect((await visitor.post(calls.tokenLogin.path, { type, token: code })).statusCode).toBe(401)
    expect((await signUp(visitor, type, code)).json()).toEqual({})
    await visitor.refreshToken()
    const me = (await visitor.get(calls.me.path)).json()
    expect(me).toMatchObject({ fullName: `${type}-ada`, email: `${type}-ada@example.org` })

    await visitor.post(calls.logout.path)
    await visitor.refreshToken()
    // The page remembers the account.
    const again = await answer(visitor, type, { action: 'continue' })
    expect(await exists(again)).toEqual({ userExists: true })
    const logIn = () => visitor.post(calls.tokenLogin.path, { type, token: String(again[token]) })
    expect((await logIn()).json()).toEqual({})
    await visitor.refreshToken()
    // The same id shows that the second way in found the first user and made no other. The token
    // has now done its work, so the next try with it fails.
    expect((await visitor.get(calls.me.path)).json().id).toBe(me.id)
    expect((await logIn()).statusCode).toBe(401)
  })
})

test('what was used, is too old, or is another provider’s, signs nobody in', async () => {
  const visitor = await studio.visitor()
  const { code = '', id_token = '' } = await register(visitor, 'apple', 'bo')
  const statusOf = async (type: SigninProvider, token: string) =>
    (await signUp(visitor, type, token)).statusCode
  expect(await statusOf('microsoft', code)).toBe(401)
  expect(await statusOf('apple', id_token)).toBe(401)
  // Ages every grant in the shared database by 3600000 instead of waiting.
  studio.database.run('UPDATE provider_grants SET created = created - 3600000')
  expect(await statusOf('apple', code)).toBe(401)
  expect((await visitor.get(calls.signupByMicrosoft.path, { code })).statusCode).toBe(401)
})

test('forged identity tokens are refused', async () => {
  const visitor = await studio.visitor()
  const told = await register(visitor, 'apple', 'cleo')
  const [header = '', claims = '', signature = ''] = String(told.id_token).split('.')
  const encode = (part: object) => Buffer.from(JSON.stringify(part)).toString('base64url')
  const { sub, exp } = JSON.parse(Buffer.from(claims, 'base64url').toString())
  const other = encode({ sub, exp: exp + 1, aud: 'app', email: 'x@example.org' })
  const cookie = String(visitor.cookies.get('signin_account'))
  // In order: changed claims under the old signature, a header that asks for no signature, and
  // true claims with the signature cut off.
  const attempts = [
    `${header}.${other}.${signature}`,
    `${encode({ alg: 'none' })}.${other}.`,
    `${header}.${claims}.`,
    // It has the same signature key, but is for the provider's own page.
    cookie,
    'nonsense',
  ]
  for (const jwt of attempts) {
    expect((await visitor.get(calls.signupByApple.path, { jwt })).statusCode, jwt).toBe(401)
  }
})

test('somebody who has the address already shows that it is theirs', async () => {
  const dora = await studio.createUser('dora')
  const visitor = await studio.visitor()
  const { access_token: token = '' } = await register(visitor, 'googleplus', 'dora')
  // Without a password the app hears that the address is taken, and with a wrong one it is
  // refused. Neither may use up the token, since the same one succeeds below.
  const refused = await signUp(visitor, 'googleplus', token)
  expect([refused.statusCode, refused.json().name]).toEqual([409, 'AccountMergeException'])
  expect((await signUp(visitor, 'googleplus', token, 'wrong')).statusCode).toBe(403)
  // Both requests run at once with one token. Exactly one may win, whichever it is, hence the
  // sorting before the comparison.
  const twice = await Promise.all([1, 2].map(() => signUp(visitor, 'googleplus', token, testPassword)))
  expect(twice.map(({ statusCode }) => statusCode).sort()).toEqual([200, 401])
  await visitor.refreshToken()
  expect((await visitor.get(calls.me.path)).json().id).toBe(dora.id)
})

test('a password chosen through a letter leaves nobody in who came by a provider', async () => {
  // A provider may never have asked whose address it is.
  const [thief, owner] = [await studio.visitor(), await studio.visitor()]
  const { access_token: token = '' } = await register(thief, 'googleplus', 'ella')
  expect((await signUp(thief, 'googleplus', token)).statusCode).toBe(200)

  const send = (url: string, fields: object) => owner.post(url, { authtoken: owner.authToken, ...fields })
  await send('/forgotpassword', { email: 'ella@example.org' })
  // Takes the first file that the folder lists, so this needs an outbox without letters from
  // earlier tests.
  const [letter = ''] = readdirSync(join(studio.folder, 'outbox'))
  const link = /\/resetpassword\?token=\S+/.exec(readFileSync(join(studio.folder, 'outbox', letter), 'utf8'))
  expect((await send(String(link), { password: 'new-pass-1' })).statusCode).toBe(303)

  // The thief still has the provider's account, but the new password has cut its link to the user:
  // logging in fails, and signing up meets the address as taken.
  await thief.refreshToken()
  const { access_token: second = '' } = await answer(thief, 'googleplus', { action: 'continue' })
  expect((await thief.post(calls.tokenLogin.path, { type: 'googleplus', token: second })).statusCode).toBe(
    401,
  )
  expect((await signUp(thief, 'googleplus', second)).statusCode).toBe(409)
  // Whoever knows the password links the account again.
  expect((await signUp(owner, 'googleplus', second, testPassword)).statusCode).toBe(403)
  await owner.refreshToken()
  // The token has outlived a failed login and two refused sign-ups, and links the account once the
  // new password comes with it.
  expect((await signUp(owner, 'googleplus', second, 'new-pass-1')).statusCode).toBe(200)
})

test.each<[string, (visitor: Visitor) => Promise<unknown>]>([
  [
    'a learning platform',
    (visitor) =>
      visitor.request({
        method: 'POST',
        url: pathTo(calls.launch.path, { type: 'school' }),
        payload: new LearningPlatforms(studio.database, studio.folder).launch('school', {
          user: '7',
          name: 'hedda',
          path: '/',
        }),
        headers: { 'content-type': 'application/x-www-form-urlencoded' },
      }),
  ],
  [
    'a provider',
    async (visitor) => {
      // This runs several times for the same person. At first there is no account, the answer
      // holds just a status, and the way goes on to register and sign up; later the known account
      // logs in.
      const { access_token: known } = await answer(visitor, 'facebook', {
        action: 'sign in',
        ...person('ines'),
      })
      if (known) return visitor.post(calls.tokenLogin.path, { type: 'facebook', token: known })
      const { access_token = '' } = await register(visitor, 'facebook', 'ines')
      return signUp(visitor, 'facebook', access_token)
    },
  ],
])('whoever has just come in by %s chooses a password without one, and puts others out', async (_, enter) => {
  const comeIn = async () => {
    const visitor = await studio.visitor()
    await enter(visitor)
    return visitor.refreshToken()
  }
  const settings = '/home/creator/settings'
  const choose = async (visitor: Visitor, newPassword: string) => {
    const fields = { authtoken: visitor.authToken, form: 'password', password: '', newPassword }
    return (await visitor.post(settings, fields)).statusCode
  }
  const found = await comeIn()
  // Ages the sessions before the owner comes in, so the found one is too old to choose a password
  // without the present one, while the owner's keeps its true time.
  studio.database.run('UPDATE sessions SET vouched = vouched - 600000')
  // Somebody else has the device by now.
  expect(await choose(found, 'thiefs-1')).toBe(400)
  expect((await found.get(settings)).body).toContain('come in again the same way')

  const owner = await comeIn()
  const { username } = (await owner.get(calls.me.path)).json()
  expect(await choose(owner, 'first-pass-1')).toBe(303)
  expect((await found.get(calls.me.path)).statusCode).toBe(401)
  await owner.refreshToken()
  // Having just come in counts for one choice. Now there is a password, and leaving it empty is
  // refused until the next coming in.
  expect(await choose(owner, 'second-pass-1')).toBe(400)
  // They have forgotten it, or somebody else has found it out.
  expect(await choose(await comeIn(), 'second-pass-1')).toBe(303)
  await found.refreshToken()
  expect((await found.logIn(username, 'first-pass-1')).statusCode).toBe(401)
  expect((await found.logIn(username, 'second-pass-1')).statusCode).toBe(200)
})

describe('the page of a provider', () => {
  // Each case changes one thing in a valid request. The longer host starts with the right origin,
  // so comparing beginnings would let it pass; the climbing path is refused although it resolves
  // to the right page.
  test.each([
    ['another app', { client_id: 'other' }],
    ['another site', { redirect_uri: 'https://evil.test/signin/return' }],
    ['a longer host', { redirect_uri: 'http://localhost:4400.evil.test/signin/return' }],
    ['another page', { redirect_uri: `${origin}/home/creator/settings` }],
    ['the page of another provider', { redirect_uri: `${origin}/msconnect/login` }],
    ['a climbing path', { redirect_uri: `${origin}/signin/../signin/return` }],
  ])('sends nobody to %s', async (_, changes) => {
    const visitor = await studio.visitor()
    const url = addressOf('googleplus', changes)
    const fields = { authtoken: visitor.authToken, action: 'cancel' }
    // Drawing the page and answering its form must both check the address. Even a cancel must not
    // redirect, since it would go to the wrong place.
    for (const response of [await visitor.get(url), await visitor.post(url, fields)]) {
      expect(response.statusCode).toBe(400)
      expect(response.headers.location).toBeUndefined()
    }
  })

  test('tells the app of a refusal', async () => {
    const visitor = await studio.visitor()
    for (const provider of ['googleplus', 'microsoft'] as const) {
      expect(await answer(visitor, provider, { action: 'cancel' })).toEqual({
        provider,
        error: 'access_denied',
        state: 'st&te',
      })
    }
  })

  test('opens an account only with its password, and takes forms of its own only', async () => {
    const [finn, stranger] = [await studio.visitor(), await studio.visitor()]
    await register(finn, 'facebook', 'finn')
    const signIn = { action: 'sign in', ...person('finn') }
    expect(await answer(stranger, 'facebook', { ...signIn, password: 'x' })).toEqual({ status: '403' })
    expect(await answer(stranger, 'facebook', { ...signIn, authtoken: finn.authToken })).toEqual({
      status: '403',
    })
    // An account at one provider is none at another.
    expect(await answer(stranger, 'googleplus', signIn)).toEqual({ status: '403' })
    expect(await answer(stranger, 'facebook', signIn)).toHaveProperty('access_token')
    expect(await register(stranger, 'facebook', 'finn')).toEqual({ status: '400' })
  })

  test('shows names as they are, whatever they hold', async () => {
    const visitor = await studio.visitor()
    // The name holds a finished entity as well: its ampersand must be escaped once more, or the
    // page would show less than what was typed.
    const name = '<img src=x onerror=alert(1)> "&amp;\''
    await answer(visitor, 'apple', { action: 'create', ...person('gil'), name })
    const { body } = await visitor.get(addressOf('apple', { state: '"><script>' }))
    expect(body).toContain('&lt;img src=x onerror=alert(1)> &quot;&amp;amp;&#39;')
    expect(body).not.toContain('<img')
    expect(body).not.toContain('<script>')
  })
})

test('the app knows where to ask', async () => {
  const { providers } = (await (await studio.visitor()).get(appServiceCalls.settings.path)).json()
  expect(providers.apple).toEqual({
    clientId: 'quavella-studio',
    authorizeUrl: `${origin}/signin/apple/authorize`,
  })
})
