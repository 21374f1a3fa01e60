/*
 * Plays whole sign-ins against the service, with fetch replaced so that every provider is answered
 * from within the test. A sign-in runs through begin, signInOutside and comeBack, whose result
 * holds the token that signUp or tokenLogin takes. The tests share one studio with its database,
 * the claims and the collected Apple secrets, so their order matters: later ones build on links
 * and secrets that earlier ones left. Settings, the fetch stub and the lies are set anew around
 * each test.
 */
import { createPublicKey, generateKeyPairSync, verify } from 'node:crypto'
import { copyFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { accountCalls as calls } from '@quavella/qv_api_client/contract/account'
import { appServiceCalls } from '@quavella/qv_api_client/contract/appServices'
import type { SigninProvider } from '@quavella/qv_api_client/contract/fields'
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { OutsideProvider } from '../testing/OutsideProvider.ts'
import { TestStudio, testPassword, type Visitor } from '../testing/TestStudio.ts'

const studio = new TestStudio()
const origin = 'http://localhost:4400'
/**
 * The private half becomes Apple's key file, and the public half checks what the service signs
 * with it. The curve matters: readAppleKey accepts only prime256v1, which is Node's name for
 * P-256.
 */
const { publicKey, privateKey } = generateKeyPairSync('ec', {
  namedCurve: 'P-256',
  privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  publicKeyEncoding: { type: 'spki', format: 'pem' },
})
const client = { id: 'studio', secret: 'studio-secret' }
const tenant = 'https://login.microsoftonline.com/tenant-1/v2.0'

/**
 * The proof of an address comes as true, '1' and 'true' on purpose, since isTrue has to accept all
 * three. A later test changes the googleplus object in place, so its address and proof differ from
 * then on.
 */
const claims = {
  googleplus: { sub: '1', name: 'Ada G', email: 'ada@example.org', email_verified: true },
  microsoft: { sub: '1', name: 'Mia M', email: 'mia@example.org', xms_edov: '1', tid: 'tenant-1' },
  apple: { sub: '1', email: 'ava@example.org', email_verified: 'true' },
}
const issuers = {
  googleplus: 'https://accounts.google.com',
  microsoft: tenant,
  apple: 'https://appleid.apple.com',
}
/**
 * Facebook is missing because it doesn't speak OpenID Connect here; answerAsFacebook plays its
 * part. Apple gets no fixed secret, as the service signs a fresh one whenever it connects.
 */
const outside = new Map(
  (['googleplus', 'microsoft', 'apple'] as const).map((provider) => [
    provider,
    new OutsideProvider({
      issuer: issuers[provider],
      clientId: client.id,
      ...(provider !== 'apple' && { clientSecret: client.secret }),
      returnAddress: `${origin}/signin/${provider}/answer`,
      claims: claims[provider],
    }),
  ]),
)

/**
 * Filled by fetchOutside with each secret that the service posts to Apple, and read by the test of
 * its signature.
 */
const appleSecrets: string[] = []
/** Facebook's own way, which is not that of the others. */
async function answerAsFacebook(address: URL, { body, headers }: RequestInit): Promise<Response> {
  if (address.pathname === '/me') {
    // Without the right token or the proof parameter the answer is an empty object, in which
    // askFacebook finds no id and throws. Only the presence of the proof is looked at, not its
    // value.
    const isKnown = new Headers(headers).get('authorization') === 'Bearer facebook-token'
    return Response.json(
      isKnown && address.searchParams.has('appsecret_proof') ? { id: '1', name: 'Fia F' } : {},
    )
  }
  const sent = new URLSearchParams(String(body))
  const isRight = sent.get('client_secret') === client.secret && sent.get('code') === 'facebook-code'
  return Response.json(isRight ? { access_token: 'facebook-token', token_type: 'bearer' } : { error: {} })
}

/** What a provider says in its token in place of the truth. */
let lies: object | undefined
async function lie(answer: Response): Promise<Response> {
  const { id_token, ...rest } = await answer.json()
  const [header, payload, signature] = id_token.split('.')
  // The lies are spread last and so replace the true claims: { exp: 1 } changes the expiry and
  // leaves the rest. Header and signature go on as they were.
  const claims = { ...JSON.parse(Buffer.from(payload, 'base64url').toString()), ...lies }
  const changed = Buffer.from(JSON.stringify(claims)).toString('base64url')
  return Response.json({ ...rest, id_token: `${header}.${changed}.${signature}` })
}

/** The internet, as far as the service asks it. */
async function fetchOutside(input: string | URL | Request, init: RequestInit = {}): Promise<Response> {
  const address = new URL(String(input))
  if (address.hostname === 'graph.facebook.com') return answerAsFacebook(address, init)
  if (address.hostname === 'appleid.apple.com' && init.body instanceof URLSearchParams) {
    appleSecrets.push(String(init.body.get('client_secret')))
  }
  // Asks each provider in turn; one that gives no answer leaves the address to the next.
  for (const provider of outside.values()) {
    const answer = await provider.fetch(address, init)
    if (!answer) continue
    // Only the exchange of a code for tokens is a POST here. The provider's description and pages
    // must stay truthful, or the sign-in would fail before the token is looked at.
    if (lies && init.method === 'POST') return lie(answer)
    // The service asks Microsoft under the name common, which stands for every tenant. The
    // description therefore names its issuer with {tenantid} in place of tenant-1, and the tid
    // claim decides which issuer is expected.
    if (!address.pathname.includes('/common/')) return answer
    return Response.json({
      ...(await answer.json()),
      issuer: tenant.replace('tenant-1', '{tenantid}'),
      authorization_response_iss_parameter_supported: false,
    })
  }
  // The same kind of error that fetch gives when the network fails, so a call to an unplanned
  // address can't pass unnoticed as an answer.
  throw new TypeError('No connection')
}

beforeAll(async () => {
  await Promise.all(Array.from(outside.values(), (provider) => provider.listen()))
  writeFileSync(join(studio.folder, 'apple.p8'), privateKey)
})
// Written again before every test, because one of them puts a mistaken secret into the settings
// and the service reads the file from the same folder.
beforeEach(() => {
  vi.stubGlobal('fetch', fetchOutside)
  const appleClient = { id: client.id, team: 'TEAM', keyId: 'KEY', keyFile: 'apple.p8' }
  const choices = { googleClient: client, facebookClient: client, microsoftClient: client, appleClient }
  writeFileSync(join(studio.folder, 'settings.json'), JSON.stringify(choices))
})
afterEach(() => {
  lies = undefined
  vi.unstubAllGlobals()
})
afterAll(async () => {
  for (const provider of outside.values()) provider.close()
  await studio.close()
})

const returnPaths = {
  googleplus: '/signin/return',
  facebook: '/signin/return',
  apple: '/apple-id-callback/',
  microsoft: '/msconnect/login',
}

/** Where the app's button leads. */
async function begin(visitor: Visitor, provider: SigninProvider): Promise<URL> {
  const { providers } = (await visitor.get(appServiceCalls.settings.path)).json()
  // This state belongs to the app and must come back to it unchanged. The state in the provider's
  // address is another one, made at random by the service and kept in the browser's cookie.
  const question = {
    client_id: 'quavella-studio',
    redirect_uri: origin + returnPaths[provider],
    state: 'app',
  }
  // Only the path is used, as the visitor talks to the service directly and not over the network.
  const { pathname } = new URL(providers[provider].authorizeUrl)
  const { headers } = await visitor.get(pathname, question)
  return new URL(String(headers.location))
}

/** Signs in at the provider's pages, and gives where these lead in the end. */
async function signInOutside(page: URL): Promise<{ address: URL; form?: Record<string, string> }> {
  // There are no Facebook pages to walk through, so the way back is built at once from the address
  // and state that the service sent.
  if (page.hostname === 'www.facebook.com') {
    const { redirect_uri = '', state = '' } = Object.fromEntries(page.searchParams)
    return { address: new URL(`${redirect_uri}?${new URLSearchParams({ code: 'facebook-code', state })}`) }
  }
  const cookies = new Map<string, string>()
  // Follows redirects by hand until one leads to the service's origin or a page comes without a
  // redirect. Cookies are carried along from step to step, since fetch keeps none.
  for (let address = page; ; ) {
    const cookie = Array.from(cookies, ([name, value]) => `${name}=${value}`).join('; ')
    const answer = await fetchOutside(address, { headers: { cookie }, redirect: 'manual' })
    for (const line of answer.headers.getSetCookie()) {
      // Takes the name and value and drops the attributes: "sid=abc; Path=/" gives sid and abc.
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? []
      cookies.set(name, value)
    }
    const next = answer.headers.get('location')
    // A page without a redirect is the form in which Apple sends its answer. Its fields and target
    // are read from the markup; if no target is found, new URL('') throws and the test stops here.
    if (!next) {
      const text = await answer.text()
      const fields = Array.from(text.matchAll(/name="(\w+)" value="([^"]*)"/g), ([, name, value]) => [
        name,
        value,
      ])
      return { address: new URL(/action="([^"]+)"/.exec(text)?.[1] ?? ''), form: Object.fromEntries(fields) }
    }
    address = new URL(next, address)
    if (address.origin !== origin) continue
    // Microsoft doesn't name itself there: it has too many names.
    if (page.origin === new URL(tenant).origin) address.searchParams.delete('iss')
    return { address }
  }
}

/** Comes back to the service, and gives what the app is told. */
async function comeBack(
  visitor: Visitor,
  { address, form }: Awaited<ReturnType<typeof signInOutside>>,
): Promise<Record<string, string>> {
  let url = address.pathname + address.search
  if (form) {
    // As a browser sends the form of another site: without cookies.
    const response = await studio.service.inject({
      method: 'POST',
      url,
      headers: {
        host: 'localhost:4400',
        'sec-fetch-site': 'cross-site',
        'content-type': 'application/x-www-form-urlencoded',
      },
      payload: new URLSearchParams(form).toString(),
    })
    // The cross-site request carries no question cookie, so this step may only lead on to the GET
    // below, where the visitor's own cookies are sent. It must not set or clear any itself.
    expect(response.cookies).toEqual([])
    url = String(response.headers.location)
  }
  const { statusCode, headers } = await visitor.get(url)
  // The way back to the app is a 303. Anything else is a refusal, given as its status: 403 becomes
  // { status: '403' }.
  if (statusCode !== 303) return { status: `${statusCode}` }
  const { hash, search } = new URL(String(headers.location))
  // Answers come in the query or behind the hash, so both are read as one: "?state=app" and
  // "#code=x" become "?state=app&code=x". An empty part adds nothing.
  return Object.fromEntries(new URLSearchParams(search + hash.replace('#', '&')))
}

const signIn = async (visitor: Visitor, provider: SigninProvider) =>
  comeBack(visitor, await signInOutside(await begin(visitor, provider)))

/**
 * Some providers' answers reach the app as access_token, others as code. With neither, the token
 * is empty.
 */
const tokenOf = ({ access_token, code }: Record<string, string>) => access_token ?? code ?? ''
/**
 * The address is left null because the handler never reads it: it takes the one that the provider
 * gave. Without a merge password, an address that somebody has already leads to
 * AccountMergeException.
 */
const signUp = (
  visitor: Visitor,
  type: SigninProvider,
  token: string,
  merge_password: string | null = null,
) =>
  visitor.post(calls.providerSignup.path, {
    type,
    token,
    merge_password,
    email: null,
    edu: false,
    acceptTerms: false,
    countryCode: 'SE',
    birthDate: '2000-01-01',
  })

test.each([
  ['googleplus', { fullName: 'Ada G', email: 'ada@example.org' }],
  ['microsoft', { fullName: 'Mia M', email: 'mia@example.org' }],
  ['apple', { fullName: 'Ava Å', email: 'ava@example.org' }],
  ['facebook', { fullName: 'Fia F', email: '' }],
] as const)('%s itself says who somebody is, and the same one comes back', async (provider, known) => {
  const visitor = await studio.visitor()
  const page = await begin(visitor, provider)
  // The patterns have no anchors, so they ask for at least 40 characters: enough to show that both
  // values are long, without fixing their exact length.
  expect(Object.fromEntries(page.searchParams)).toMatchObject({
    client_id: client.id,
    code_challenge_method: 'S256',
    nonce: expect.stringMatching(/.{40}/),
    state: expect.stringMatching(/.{40}/),
  })
  const answer = await signInOutside(page)
  // Apple tells the name here, the first time.
  const user = JSON.stringify({ name: { firstName: 'Ava', lastName: 'Å' } })
  // Only Apple's answer has a form, so the name is added there and is left out for the others.
  const form = answer.form && { ...answer.form, user }
  const told = await comeBack(visitor, { ...answer, ...(form && { form }) })
  expect(told).toMatchObject({ provider, state: 'app' })
  expect((await signUp(visitor, provider, tokenOf(told))).json()).toEqual({})
  await visitor.refreshToken()
  const me = (await visitor.get(calls.me.path)).json()
  expect(me).toMatchObject(known)

  // A second browser signs in with the same provider account, this time without a name from Apple.
  // Getting the same id shows that the link was found and no new user was made.
  const later = await studio.visitor()
  const token = tokenOf(await signIn(later, provider))
  expect((await later.post(calls.tokenLogin.path, { type: provider, token })).json()).toEqual({})
  await later.refreshToken()
  expect((await later.get(calls.me.path)).json().id).toBe(me.id)
})

test('what somebody says of their own name in Apple’s place follows the rules for names', async () => {
  const visitor = await studio.visitor()
  // Clears the name that the first test stored, so that the empty name found at the end can't be
  // confused with one kept from before.
  studio.database.run("UPDATE provider_accounts SET name = '' WHERE provider = 'apple'")
  const { address, form } = await signInOutside(await begin(visitor, 'apple'))
  // The name breaks the rule of line.read, and readAppleName turns that failure into an empty
  // name. The sign-in itself goes on, which is why a code is still expected.
  const user = JSON.stringify({ name: { firstName: 'A'.repeat(5000) } })
  expect(await comeBack(visitor, { address, form: { ...form, user } })).toHaveProperty('code')
  const query = "SELECT name FROM provider_accounts WHERE provider = 'apple'"
  expect(studio.database.get(query)).toEqual({ name: '' })
})

test('Apple gets a secret that is signed with the key, and soon too old', () => {
  // Needs an Apple sign-in from an earlier test. Run alone, the list is empty, and decoding the
  // empty header throws.
  const [header = '', payload = '', signature = ''] = appleSecrets[0]?.split('.') ?? []
  const decode = (part: string) => JSON.parse(Buffer.from(part, 'base64url').toString())
  expect(decode(header)).toEqual({ alg: 'ES256', kid: 'KEY', typ: 'JWT' })
  const { iat, exp, ...rest } = decode(payload)
  expect(rest).toEqual({ iss: 'TEAM', sub: client.id, aud: 'https://appleid.apple.com' })
  expect(exp - iat).toBe(300)
  // Web tokens hold an ES256 signature as two plain numbers side by side, while Node expects DER
  // unless told otherwise.
  const key = { key: createPublicKey(publicKey), dsaEncoding: 'ieee-p1363' } as const
  expect(
    verify('sha256', Buffer.from(`${header}.${payload}`), key, Buffer.from(signature, 'base64url')),
  ).toBe(true)
})

test('an address that the provider has not verified opens nobody’s account', async () => {
  const rita = await studio.createUser('rita')
  const visitor = await studio.visitor()
  // The same object that the fake provider was given, so changing it changes what the provider
  // says next.
  const person = claims.googleplus
  Object.assign(person, { email: rita.email, email_verified: true })
  const merging = tokenOf(await signIn(visitor, 'googleplus'))
  // Account 1 was linked in the first test. With that link left in place, signing up would find
  // its user and never compare addresses.
  studio.database.run('DELETE FROM linked_accounts')
  expect((await signUp(visitor, 'googleplus', merging)).json().name).toBe('AccountMergeException')
  // The same token works a second time because the refusal came before useUp. This sign-up links
  // the account to rita, so the link has to be deleted again below.
  expect((await signUp(visitor, 'googleplus', merging, testPassword)).statusCode).toBe(200)

  studio.database.run('DELETE FROM linked_accounts')
  person.email_verified = false
  await visitor.refreshToken()
  const token = tokenOf(await signIn(visitor, 'googleplus'))
  // No password is asked for: hearOutside empties an address without proof, so nothing points to
  // rita, and a new user without an address is made.
  expect((await signUp(visitor, 'googleplus', token)).statusCode).toBe(200)
  await visitor.refreshToken()
  const me = (await visitor.get(calls.me.path)).json()
  expect([me.id === rita.id, me.email]).toEqual([false, ''])
})

test('an answer counts in the browser that asked, once, and with its own state', async () => {
  const [visitor, victim] = [await studio.visitor(), await studio.visitor()]
  const answer = await signInOutside(await begin(visitor, 'googleplus'))
  // The victim's browser holds no question cookie yet, so the route stops before it asks the
  // provider.
  expect(await comeBack(victim, answer)).toEqual({ status: '400' })
  await begin(victim, 'googleplus')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Now there is a cookie, but with the state of the victim's own question, which doesn't fit the
  // state in the answer. The code isn't exchanged, so the visitor can still use it in the next
  // step.
  expect(await comeBack(victim, answer)).toEqual({ status: '403' })
  expect(await comeBack(visitor, answer)).toHaveProperty('access_token')
  // The first return cleared the cookie, so the repeated one is refused as if no question had been
  // asked.
  expect(await comeBack(visitor, answer)).toEqual({ status: '400' })
})

test.each([
  ['googleplus', 'another app', { aud: 'another' }],
  ['googleplus', 'another question', { nonce: 'another' }],
  ['googleplus', 'another time', { exp: 1 }],
  ['googleplus', 'another provider', { iss: issuers.apple }],
  ['microsoft', 'another school', { tid: 'tenant-2' }],
] as const)('what %s says for %s lets nobody in', async (provider, _, claims) => {
  const visitor = await studio.visitor()
  const answer = await signInOutside(await begin(visitor, provider))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Set only now, because the service fetches the token during comeBack. afterEach takes the lies
  // back.
  lies = claims
  expect(await comeBack(visitor, answer)).toEqual({ status: '403' })
})

test('whoever refuses is back in the app, and a provider that fails is named', async () => {
  const visitor = await studio.visitor()
  const { searchParams } = await begin(visitor, 'googleplus')
  const state = searchParams.get('state') ?? ''
  // Carries the state of the question just asked, so the answer passes the state check and is then
  // recognised as a refusal. hearOutside gives undefined for it, and nothing is logged as a
  // failure.
  const refusal = new URLSearchParams({ error: 'access_denied', state, iss: issuers.googleplus })
  const address = new URL(`${origin}/signin/googleplus/answer?${refusal}`)
  expect(await comeBack(visitor, { address })).toMatchObject({ error: 'access_denied', state: 'app' })

  const answer = await signInOutside(await begin(visitor, 'googleplus'))
  // The secret changes after the provider's pages are done, so the exchange of the code is the
  // step that fails. The log names the provider and its short error code, not the secret.
  const choices = { googleClient: { ...client, secret: 'mistaken' } }
  writeFileSync(join(studio.folder, 'settings.json'), JSON.stringify(choices))
  const complaints = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(await comeBack(visitor, answer)).toEqual({ status: '403' })
  expect(complaints.mock.lastCall).toEqual(['The sign-in with Google failed: invalid_client'])
})

test('a form that holds no fields is no failure of the service', async () => {
  const headers = { host: 'localhost:4400' }
  // The body is a list instead of named fields. Object.entries takes that too and makes 0=x of it,
  // so the route redirects as usual.
  const form = { method: 'POST', url: '/signin/apple/answer', headers, payload: ['x'] } as const
  expect((await studio.service.inject(form)).statusCode).toBe(303)
})

test('nobody writes lines of their own into the log', async () => {
  const visitor = await studio.visitor()
  const state = (await begin(visitor, 'googleplus')).searchParams.get('state') ?? ''
  // Holds an escape sequence and a line break. Each run of control characters becomes one space,
  // so the log gets "x [2K User 1 has signed up." on a single line.
  const error = 'x\u001b[2K\r\nUser 1 has signed up.'
  const answer = new URLSearchParams({ error, state, iss: issuers.googleplus })
  const complaints = vi.spyOn(console, 'error').mockImplementation(() => {})
  await comeBack(visitor, { address: new URL(`${origin}/signin/googleplus/answer?${answer}`) })
  expect(complaints.mock.lastCall).toEqual([
    expect.stringMatching(/^The sign-in with Google failed: [ -~]+$/),
  ])
})

test('a button leads to no provider that would lead nobody back', async () => {
  // An address in a private network, a local name and a public name. For the first two, Google and
  // Apple are held back, while Facebook and Microsoft are offered throughout.
  const hosts = ['192.168.1.5', 'studio.local', 'studio.example.org']
  const served = new TestStudio(undefined, { hosts })
  onTestFinished(() => served.close())
  copyFileSync(join(studio.folder, 'settings.json'), join(served.folder, 'settings.json'))
  const ways = hosts.map(async (host) => {
    const { body } = await served.service.inject({ url: appServiceCalls.settings.path, headers: { host } })
    const { providers } = JSON.parse(body)
    // A provider that isn't offered still has its key in the settings, with a falsy value, so the
    // values are filtered and not just the keys listed.
    return Object.keys(providers).filter((provider) => providers[provider])
  })
  expect(await Promise.all(ways)).toEqual([
    ['facebook', 'microsoft'],
    ['facebook', 'microsoft'],
    ['googleplus', 'apple', 'facebook', 'microsoft'],
  ])
})

test('nobody tells who they are on a page that stands in for a real provider', async () => {
  const visitor = await studio.visitor()
  const query = new URLSearchParams({ client_id: 'quavella-studio', redirect_uri: `${origin}/signin/return` })
  const url = `/signin/googleplus/authorize?${query}`
  // The visitor's own authtoken and complete fields are sent, so the 403 can't come from a missing
  // token or an unfinished form. The page is closed because beforeEach has set up a Google client.
  const fields = { authtoken: visitor.authToken, action: 'create', name: 'Eve', email: 'eve@example.org' }
  expect((await visitor.get(url)).statusCode).toBe(403)
  expect((await visitor.post(url, { ...fields, password: 'abcdefg1' })).statusCode).toBe(403)
  // Apps hear no secrets.
  expect((await visitor.get(appServiceCalls.settings.path)).body).not.toContain(client.secret)
})
