/*
 * Drives sign-up, log-in, log-out and the other account calls as a browser would, through visitors
 * that keep cookies and a request token. Most tests share one studio with one database, which is
 * closed after the last of them. A test that uses up a count kept by network, or stops the
 * service, builds a studio of its own so that the others are not refused. Where an answer must
 * stay hidden from the visitor, or a state cannot be reached by a call, the tests read or write
 * the database directly.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { accountCalls as calls, csrfHeader } from '@quavella/qv_api_client/contract/account'
import { appServiceCalls } from '@quavella/qv_api_client/contract/appServices'
import { collaborationCalls } from '@quavella/qv_api_client/contract/collaboration'
import { sessionCookie, signedInCookie } from '@quavella/qv_api_client/contract/cookies'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { Projects } from '../projects/Projects.ts'
import { Database } from '../storage/Database.ts'
import { TestStudio, testPassword, type Visitor } from '../testing/TestStudio.ts'
import { Accounts } from './Accounts.ts'

const studio = new TestStudio()
afterAll(() => studio.close())

/**
 * The texts are read from the session rows, because no answer of the service carries them.
 */
const captchaTexts = () =>
  studio.database
    .all<{ captcha: string }>('SELECT captcha FROM sessions WHERE captcha IS NOT NULL')
    .map(({ captcha }) => captcha)

/** The text that a person would read in a new picture. */
async function readCaptcha(visitor: Visitor): Promise<string> {
  // Other sessions in the shared database may hold texts too, so the new one is told by comparing
  // the lists before and after the request.
  const before = captchaTexts()
  const { headers, rawPayload } = await visitor.get(calls.captcha.path, { cb: '0.5' })
  expect(headers['content-type']).toBe('image/png')
  const [text = ''] = captchaTexts().filter((text) => !before.includes(text))
  // The bytes of the picture must not hold the text in plain, for instance in its metadata, where
  // a program could read it without looking at the picture.
  expect(rawPayload.includes(text)).toBe(false)
  return text
}

const ask = async (visitor: Visitor, language: string): Promise<string> =>
  (await visitor.get(calls.captchaQuestion.path, { language })).json()

/** What somebody answers who hears an English question. */
function solve(question: string): number {
  // The list begins at two, so each index is two less than its number, and the 4 in the sum makes
  // up for both. "three plus five" gives 1 + 3 + 4 = 8.
  const numbers = ['two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine']
  const [, one = '', other = ''] = /^How much is (\w+) plus (\w+), in digits\?$/.exec(question) ?? []
  return numbers.indexOf(one) + numbers.indexOf(other) + 4
}

/**
 * Passes every rule for the fields, so a test changes just what it is about. The password has
 * exactly the eight characters that are the least allowed.
 */
const signup = { email: 'eva@example.org', password: 'abcdefg1', countryCode: 'SE', birthDate: '2000-01-01' }

describe('sign-up', () => {
  test('takes the text of the picture, however often it was mistaken, and signs in', async () => {
    const eva = await studio.visitor()
    const captchaCode = await readCaptcha(eva)
    // Kept from before the sign-up, to be tried again at the end.
    const anonymousCookie = eva.cookies.get(sessionCookie)
    const mistaken = await eva.post(calls.signup.path, { ...signup, captchaCode: 'nonsense' })
    expect([mistaken.statusCode, mistaken.json()]).toEqual([
      400,
      {
        name: 'ApiValidationException',
        message: expect.any(String),
        errors: { captchaCode: [expect.any(String)] },
      },
    ])
    // A mistake does not use up the picture, and the case of the letters does not count.
    const { statusCode } = await eva.post(calls.signup.path, {
      ...signup,
      captchaCode: captchaCode.toLowerCase(),
    })
    expect(statusCode).toBe(200)

    const me = (await eva.get(calls.me.path)).json()
    expect(me).toMatchObject({
      username: 'eva',
      email: 'eva@example.org',
      country: { code: 'SE', name: 'Sweden' },
      profileIcon: `http://localhost:4400/user-assets/avatar/${me.id}.svg`,
      features: expect.arrayContaining(['allowNativeStudio']),
      aadcRestricted: false,
    })
    // The secret is 32 random bytes in base64url without padding: 256 bits at 6 a character make
    // 43 characters.
    expect(eva.cookies.get(sessionCookie)).toMatch(new RegExp(`^userId=${me.id}&s=[\\w-]{43}$`))
    expect(eva.cookies.get(signedInCookie)).toBe(`userId=${me.id}`)
    expect(studio.database.all('SELECT name FROM folders WHERE user_id = ?', me.id)).toHaveLength(1)

    // What was known before the sign-up opens nothing after it.
    eva.cookies.set(sessionCookie, `userId=${me.id}&${anonymousCookie}`)
    // The service takes only the secret at the end of the cookie and ignores the number before it.
    // Had the sign-up put the user into the session that was already there, the old secret would
    // open the account and this would be 200.
    expect((await eva.get(calls.me.path)).statusCode).toBe(401)
  })

  test('takes the answer to a question in words in place of the text', async () => {
    const visitor = await studio.visitor()
    const picture = await readCaptcha(visitor)
    const sum = solve(await ask(visitor, 'en'))
    // The order matters: asking the question has replaced the picture, so its text is wrong by
    // now, and neither mistake may spoil the question for the right answer. The blank before the
    // sum is forgiven.
    for (const [captchaCode, status] of [
      [picture, 400],
      [`${sum + 1}`, 400],
      [` ${sum}`, 200],
    ] as const) {
      const fields = { ...signup, email: 'ulf@example.org', captchaCode }
      expect((await visitor.post(calls.signup.path, fields)).statusCode).toBe(status)
    }
  })

  test('asks in every language of the app', async () => {
    const visitor = await studio.visitor()
    const texts = join(import.meta.dirname, '../../../studio/src/i18n')
    // The languages come from the file names of the app, so a new one is tested as soon as its
    // texts are there. A file strings_pt_BR.ts would be asked for as pt-BR.
    const languages = readdirSync(texts).flatMap((file) => /^strings_(\w+)\.ts$/.exec(file)?.[1] ?? [])
    const questions = languages.map((name) => ask(visitor, name.replace('_', '-')))
    // Eight characters end before the numbers, which differ from one question to the next: in
    // English they are "How much". A language that got the wording of another would make the set
    // smaller than the list.
    const wordings = (await Promise.all(questions)).map((question) => question.slice(0, 8))
    expect(new Set(wordings).size).toBe(languages.length)
  })

  test.each([
    ['picture', readCaptcha],
    ['question', async (visitor: Visitor) => `${solve(await ask(visitor, 'en'))}`],
  ])('a %s is good for 20 mistakes, and takes the place of what was asked before', async (_, show) => {
    const visitor = await studio.visitor()
    const first = await readCaptcha(visitor)
    const second = await show(visitor)
    // The replaced text and 19 times nonsense make the 20 mistakes. The right answer comes as the
    // 21st try and is refused like them. Were the first picture still good, the loop would fail at
    // once with a 200.
    const tries = [first, ...Array.from({ length: 19 }, () => 'nonsense'), second]
    for (const captchaCode of tries) {
      const { statusCode } = await visitor.post(calls.signup.path, {
        ...signup,
        email: 'x@example.org',
        captchaCode,
      })
      expect(statusCode).toBe(400)
    }
  })

  // Each row breaks one rule: "abcdef1" has seven characters, and 2001 was no leap year, so it had
  // no 29 February.
  test.each([
    ['an address', { email: 'eva@example' }, 'email'],
    ['a free address', { email: 'Taken@Example.org' }, 'email'],
    ['eight characters', { password: 'abcdef1' }, 'password'],
    ['no blanks', { password: 'abc defg1' }, 'password'],
    ['a letter', { password: '12345678' }, 'password'],
    ['a digit', { password: 'abcdefgh' }, 'password'],
    ['a country', { countryCode: 'EU' }, 'countryCode'],
    ['a real day', { birthDate: '2001-02-29' }, 'birthDate'],
    ['a day that has been', { birthDate: '2100-01-01' }, 'birthDate'],
    ['a text', { birthDate: 7 }, 'birthDate'],
  ])('asks for %s', async (_, changes, field) => {
    // Makes the address that the second row asks for in other capitals, which must count as the
    // same.
    if (field === 'email') await studio.createUser('taken')
    const { statusCode, body } = await (await studio.visitor()).post(calls.signup.path, {
      ...signup,
      email: 'new@example.org',
      captchaCode: '',
      ...changes,
    })
    expect(statusCode).toBe(400)
    // This visitor has never asked for a picture, so no answer could be right, yet only the
    // changed field is named. The fields and the address are checked before the answer is.
    expect(Object.keys(JSON.parse(body).errors)).toEqual([field])
  })
})

describe('log-in', () => {
  // Capitals and a blank at the end make no difference to an address, and the username does as
  // well.
  test.each(['bob@example.org', 'BOB@example.org ', 'bob'])('as "%s"', async (name) => {
    await studio.createUser('bob')
    const bob = await studio.visitor()
    expect((await bob.post(calls.loginAccountExists.path, { loginName: name })).json()).toBe(true)
    expect((await bob.logIn(name)).json()).toEqual({})
    expect((await bob.get(calls.userDetails.path)).json()).toMatchObject({ user: { username: 'bob' } })
  })

  test('says the same for an unknown name and a wrong password, and ends after ten mistakes', async () => {
    await studio.createUser('cleo')
    const visitor = await studio.visitor()
    const unknown = await visitor.logIn('nobody', testPassword)
    const mistakes = []
    // The blank at the end makes the password wrong, so passwords are compared as typed, unlike
    // names.
    for (let count = 0; count < 10; count++) mistakes.push(await visitor.logIn('cleo', `${testPassword} `))
    // Status and body together must be one and the same text for all eleven answers, or they would
    // tell which names exist.
    expect(new Set([unknown, ...mistakes].map(({ statusCode, body }) => `${statusCode} ${body}`)).size).toBe(
      1,
    )
    expect(unknown.statusCode).toBe(401)
    // Even the right password is refused now. The other capital shows that mistakes are counted
    // for the account and not for the spelling.
    expect((await visitor.logIn('Cleo')).statusCode).toBe(403)
  })

  test('stays open to its owner where they were signed in before, whoever guesses elsewhere', async () => {
    // Signing in leaves each of them with a cookie for their device, which outlives the log-out.
    // The new token afterwards belongs to a session without a user.
    const [lars, stranger] = [await studio.signIn('lars'), await studio.signIn('mona')]
    await lars.post(calls.logout.path)
    await lars.refreshToken()
    await stranger.post(calls.logout.path)
    await stranger.refreshToken()
    const guess = async (visitor: Visitor) => (await visitor.logIn('lars', 'wrong-1')).statusCode
    for (let count = 0; count < 10; count++) expect(await guess(stranger)).toBe(401)
    expect((await stranger.logIn('lars')).statusCode).toBe(403)
    const device = lars.cookies.get('known_device') ?? ''
    // Nobody makes their own device that of somebody else.
    const strangers = (stranger.cookies.get('known_device') ?? '').split('.')
    // The user's number stands between the dots. Changing it alone does not help, since the rest
    // of the cookie no longer fits it.
    stranger.cookies.set('known_device', [strangers[0], lars.user.id, strangers[2]].join('.'))
    expect((await stranger.logIn('lars')).statusCode).toBe(403)

    // Mistakes made elsewhere do not count for a device that the owner has used before.
    expect((await lars.logIn('lars')).statusCode).toBe(200)
    // A device that somebody has found may guess no more than others.
    stranger.cookies.set('known_device', device)
    // The cookie of the real device opens a count of its own, which again ends after ten mistakes.
    for (let count = 0; count < 10; count++) expect(await guess(stranger)).toBe(401)
    expect((await stranger.logIn('lars')).statusCode).toBe(403)
  })

  test('with the old password ends in nothing when a new one takes its place meanwhile', async () => {
    const pia = await studio.createUser('pia')
    // One that takes as long to check as that of a real user.
    await new Accounts(studio.database).setPassword(pia, testPassword)
    const thief = await studio.visitor()
    // Not awaited, so that the password can change while it is being checked. The short wait below
    // lets the check begin, and the slow hash keeps it from being over by then.
    const login = thief.post(calls.login.path, { email: pia.email, password: testPassword })
    await new Promise((resolve) => setTimeout(resolve, 5))
    studio.database.run('UPDATE users SET password = ? WHERE id = ?', 'another', pia.id)
    expect((await login).statusCode).toBe(401)
  })

  test('is open to right passwords, whatever others at the same address try', async () => {
    // On a busy machine so many guesses take long enough for another to be free.
    vi.spyOn(performance, 'now').mockReturnValue(performance.now())
    // Registered at once, so that the clock runs again for later tests even if an expectation here
    // fails.
    onTestFinished(() => {
      vi.restoreAllMocks()
    })
    const crowded = new TestStudio()
    await crowded.createUser('jan')
    const visitor = await crowded.visitor()
    const guess = async (email: string) =>
      (await visitor.post(calls.login.path, { email, password: 'x' })).statusCode
    // The passwords of these are checked at once, those of names without an account as slowly as real ones.
    const others = ['ada', 'ben', 'cem', 'dan', 'eli', 'fay', 'gus', 'hal', 'ida']
    for (const name of others) await crowded.createUser(name)
    // Indexes 0 to 89 give each of the nine users ten guesses, no more than an account allows.
    // Indexes 90 to 100 give eleven names without an account. Of these 101 guesses the network is
    // allowed 100.
    const names = Array.from({ length: 101 }, (_, index) => others[Math.floor(index / 10)] ?? `name${index}`)
    const guesses = await Promise.all(names.map(guess))
    expect(guesses.filter((status) => status === 401)).toHaveLength(100)
    // From now on nobody learns which names there are.
    expect([await guess('name'), await guess('jan')]).toEqual([403, 403])
    // The used-up count of the network stops wrong guesses only, so whoever knows the password
    // still gets in from there.
    expect((await visitor.logIn('jan')).statusCode).toBe(200)
    await crowded.close()
  })

  test('lasts until the log-out, which may come twice', async () => {
    const dora = await studio.signIn('dora')
    // A copy, because the log-out takes the cookies out of the visitor's own map.
    const stolen = new Map(dora.cookies)
    expect((await dora.post(calls.logout.path)).json()).toEqual({})
    expect([dora.cookies.get(sessionCookie), dora.cookies.get(signedInCookie)]).toEqual([
      undefined,
      undefined,
    ])
    // The app's own log-out follows that of a page, with the old token.
    expect((await dora.post(appServiceCalls.deletePushSubscription.path, { uuid: 'any' })).json()).toEqual({})
    // Without a signed-in user this route asks for no token, so the old one does no harm.
    expect((await dora.post(calls.logout.path)).json()).toEqual({})
    for (const [name, value] of stolen) dora.cookies.set(name, value)
    // The log-out has deleted the session from the database, so a kept copy of the cookies is
    // worth nothing.
    expect((await dora.get(calls.me.path)).statusCode).toBe(401)
    // The app reads from the second cookie whether somebody is signed in.
    await dora.refreshToken()
    expect([dora.cookies.has(sessionCookie), dora.cookies.has(signedInCookie)]).toEqual([true, false])
  })

  test('holds on a full disk, where its owner can still listen to their songs', async () => {
    const uma = await studio.signIn('uma')
    // Every write fails as SQLite does on a full disk, where 13 is its error code, while reading
    // still works. The renewal of a session swallows just this error.
    const writing = vi.spyOn(Database.prototype, 'run').mockImplementation(() => {
      throw Object.assign(new Error('database or disk is full'), { errcode: 13 })
    })
    const { statusCode, headers } = await uma.post(calls.csrfToken.path)
    // Restored before the expectations, so that a failing one does not leave the database broken
    // for other tests.
    writing.mockRestore()
    expect([statusCode, headers[csrfHeader]]).toEqual([200, uma.authToken])
  })

  test('under way is finished when the service stops', async () => {
    const stopping = new TestStudio()
    await stopping.createUser('ilse')
    const visitor = await stopping.visitor()
    const email = 'ilse@example.org'
    // Left open while the service closes: closing has to wait for requests that have begun, and
    // the wait below makes sure that this one has.
    const answer = visitor.post(calls.login.path, { email, password: testPassword })
    await new Promise((resolve) => setTimeout(resolve, 5))
    await stopping.close()
    expect((await answer).statusCode).toBe(200)
  })
})

test('few names can be tried, by whichever way', async () => {
  const crowded = new TestStudio()
  const [rosa, sven] = [await crowded.signIn('rosa'), await crowded.createUser('sven')]
  await rosa.post(projectCalls.create.path, { id: 'rosasong', title: 'Song', opData: '[]' })
  const invite = async (...names: string[]): Promise<string[]> => {
    const sent = { id: 'rosasong', recipients: JSON.stringify(names), roles: '' }
    return (await rosa.post(collaborationCalls.inviteGroup.path, sent)).json().failed
  }
  const tom = await crowded.createUser('tom')
  await rosa.post(projectCalls.create.path, { id: 'duo', title: 'Song', opData: '[]' })
  // Puts tom into a project of rosa's without an invitation, which would count as a name tried.
  new Projects(crowded.database).join('duo', tom.id, '')
  const register = async (email: string) =>
    (await rosa.post(calls.signup.path, { ...signup, email, captchaCode: '' })).statusCode
  // The address is taken, so this is refused, but it has told something and counts as the first
  // name.
  expect(await register(sven.email)).toBe(400)
  const strangers = Array.from({ length: 98 }, (_, index) => `name${index}@example.org`)
  // Brings the count to 99. The next invitation, by sven's address, is the hundredth and the last
  // to get a true answer.
  expect(await invite(...strangers)).toEqual(strangers)
  expect(await invite(sven.email)).toEqual([])
  // Looks just like an unknown name, although he exists.
  expect(await invite('sven')).toEqual(['sven'])
  // With him she makes music already.
  expect(await invite('tom')).toEqual([])
  // A taken and a free address get the same refusal, because the count is asked before the
  // accounts are.
  expect([await register(sven.email), await register('free@example.org')]).toEqual([403, 403])
  expect((await rosa.post(calls.loginAccountExists.path, { loginName: 'sven' })).statusCode).toBe(403)
  await crowded.close()
})

test('a request that changes something needs the token of its own session', async () => {
  const [finn, other] = [await studio.signIn('finn'), await studio.visitor()]
  const property = { propertyKey: 'favouriteLoops', propertyValue: '["a"]' }
  const favourites = async () =>
    (await finn.get(calls.userProperty.path, { propertyKey: 'favouriteLoops' })).json()
  expect(await favourites()).toEqual({ ...property, propertyValue: '{}' })
  // The loop overwrites the visitor's token, so the right one is kept aside.
  const own = finn.authToken
  for (const [token, status] of [
    ['', 403],
    [other.authToken, 403],
    [own, 200],
  ] as const) {
    finn.authToken = token
    expect((await finn.put(calls.setUserProperty.path, property)).statusCode).toBe(status)
  }
  expect(await favourites()).toEqual(property)
  // Only some properties have a value before they are set; this one has none.
  expect((await finn.get(calls.userProperty.path, { propertyKey: 'other' })).statusCode).toBe(404)
  finn.authToken = ''
  // A log-out may do without the token only when nobody is signed in.
  expect((await finn.post(calls.logout.path)).statusCode).toBe(403)
})

// Both routes can be called without a token, so the refusal has to come from the header that tells
// where the page is from.
test.each([calls.csrfToken.path, calls.logout.path])(
  'a page of another site cannot end a session by %s',
  async (url) => {
    // Browsers send no cookies with its form, but would keep those of the answer.
    const headers = { host: 'localhost:4400', 'sec-fetch-site': 'cross-site' }
    const response = await studio.service.inject({ method: 'POST', url, headers })
    expect(response.statusCode).toBe(403)
    // A cookie in this answer would replace the visitor's own and so sign them out.
    expect(response.cookies).toEqual([])
  },
)

test('partners know a user by a number of their own', async () => {
  const gus = await studio.signIn('gus')
  const ask = async (partnerName: string) => (await gus.get(calls.meForPartner.path, { partnerName })).json()
  const [one, again, other] = [await ask('ga4'), await ask('ga4'), await ask('braze')]
  // An HMAC with SHA-256 has 32 bytes, which are 64 hexadecimal digits.
  expect(one).toMatchObject({ username: 'gus', encryptedPartnerUid: expect.stringMatching(/^[0-9a-f]{64}$/) })
  expect(again).toEqual(one)
  expect(other.encryptedPartnerUid).not.toBe(one.encryptedPartnerUid)
  expect((await gus.get(calls.meForPartner.path, { partnerName: 'other' })).statusCode).toBe(400)
})

test('a picture of the initials holds no markup of the name', async () => {
  const hana = await studio.signIn('hana')
  studio.database.run("UPDATE users SET first_name = '<b>', last_name = '😀&' WHERE id = ?", hana.user.id)
  const { headers, body } = await hana.get(`/user-assets/avatar/${hana.user.id}.svg`)
  expect(headers['content-type']).toMatch('image/svg+xml')
  // Only the first character of each name is drawn, as a numeric reference: 60 is the sign that
  // opens a tag, and 128512 is the whole emoji, which takes two units in a JavaScript string.
  expect(body).toContain('>&#60;&#128512;</text>')
  expect((await hana.get('/user-assets/avatar/999.svg')).statusCode).toBe(404)
})

test.each([
  [calls.countries.path, 200],
  [calls.userDetails.path, 200],
  [appServiceCalls.settings.path, 200],
  [appServiceCalls.minimumVersion.path, 200],
  [calls.me.path, 401],
  [calls.userProperty.path, 401],
  [appServiceCalls.conversationStatus.path, 401],
  ['/user-assets/avatar/1.svg', 401],
  ['/api/nothing', 404],
])('%s answers %i to a visitor who has not even a session', async (url, status) => {
  const response = await studio.service.inject(url)
  expect(response.statusCode).toBe(status)
  // Merely looking must not begin a session, whatever the answer.
  expect(response.headers['set-cookie']).toBeUndefined()
})
