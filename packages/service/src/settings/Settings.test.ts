/*
 * Checks how settings are read from the environment, how certificates for phones are kept, and how
 * a running studio answers under its different names. The certificate tests share one temporary
 * folder and change it as they go, so their order matters: the tables at the top need the
 * certificate that `beforeAll` has made, and later tests replace it. The remaining tests share one
 * studio with two hosts and one proxy.
 */
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { connect, createServer } from 'node:tls'
import { accountCalls } from '@quavella/qv_api_client/contract/account'
import { appServiceCalls } from '@quavella/qv_api_client/contract/appServices'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { issueCertificate, keepCertificate } from '../phones/keepCertificate.ts'
import { TestStudio } from '../testing/TestStudio.ts'
import { originOf, readSettings } from './Settings.ts'

const folder = mkdtempSync(join(tmpdir(), 'quavella-'))
const studio = new TestStudio(undefined, {
  hosts: ['studio.example.org', 'localhost'],
  proxies: ['10.0.0.1'],
})
beforeAll(async () => {
  // The tables below are built before this runs, but they hold only paths; the files are read once
  // a test calls `readSettings`.
  await keepCertificate(folder, ['studio.local', '10.0.0.5'])
  writeFileSync(join(folder, 'text.pem'), 'no certificate')
})
afterAll(async () => {
  rmSync(folder, { recursive: true })
  await studio.close()
})

const pem = (name: string) => join(folder, `${name}.pem`)
/**
 * This file holds both the certificate and its key, so it can stand for either setting.
 */
const own = pem('phones-certificate')
const certified = (cert: string, key: string, hosts: string) => ({
  QUAVELLA_HOSTS: hosts,
  QUAVELLA_CERTIFICATE: cert,
  QUAVELLA_CERTIFICATE_KEY: key,
})

const behind = (proxy: string) => ({ QUAVELLA_HOSTS: 'studio.example.org', QUAVELLA_PROXY: proxy })

// The first host makes the origin, trimmed and in lower case. Port 80 vanishes since it is the
// default of http. Behind a proxy the origin is https without the service's own port.
test.each<[NodeJS.ProcessEnv, string]>([
  [{}, 'http://localhost:4400'],
  [{ QUAVELLA_HOSTS: ' Studio.Example.org, localhost', QUAVELLA_PORT: '80' }, 'http://studio.example.org'],
  [certified(own, own, 'studio.local localhost'), 'https://studio.local:4400'],
  [{ QUAVELLA_HOSTS: 'müsik.example', QUAVELLA_PROXY: '127.0.0.1' }, 'https://xn--msik-0ra.example'],
])('%o lead to %s', (environment, origin) => {
  expect(originOf(readSettings(environment))).toBe(origin)
})

// The prefix 33 is longer than an IPv4 address, and 0 would make everybody a proxy. The
// authority's file does hold a key, so it gets past "holds no key" and fails only because that key
// belongs to another certificate.
test.each<[NodeJS.ProcessEnv, RegExp]>([
  [{ QUAVELLA_PORT: '80a' }, /"80a", and not a number/],
  [{ QUAVELLA_HOSTS: 'https://studio.example.org' }, /"https:.*" in QUAVELLA_HOSTS is no name/],
  [{ QUAVELLA_HOSTS: 'studio.example.org:4400' }, /is no name/],
  [{ QUAVELLA_PROXY: '127.0.0.1' }, /Say in QUAVELLA_HOSTS/],
  [behind('proxy.example'), /in QUAVELLA_PROXY is no address/],
  [behind('10.0.0.0/0'), /is no address/],
  [behind('10.0.0.0/33'), /is no address/],
  [{ QUAVELLA_CERTIFICATE: own }, /go together/],
  [certified(pem('none'), own, 'studio.local'), /none\.pem of QUAVELLA_CERTIFICATE cannot be read/],
  [certified(pem('text'), own, 'studio.local'), /text\.pem holds no certificate/],
  [certified(own, pem('text'), 'studio.local'), /text\.pem holds no key/],
  [certified(own, pem('phones-authority'), 'studio.local'), /is not that of the certificate/],
  [certified(own, own, 'studio.local 10.0.0.6'), /is not for "10\.0\.0\.6"/],
])('refuses %o', (environment, sentence) => {
  expect(() => readSettings(environment)).toThrow(sentence)
})

test('a certificate stays until the machine has another address, and phones go on trusting it', async () => {
  const keep = (...names: string[]) => keepCertificate(folder, names)
  const before = readFileSync(own, 'utf8')
  // The certificate was made for this address and `studio.local`; asking for fewer names than it
  // has does not replace it.
  expect((await keep('10.0.0.5')).certificate.cert).toBe(before)
  const authority = readFileSync(pem('phones-authority'), 'utf8')
  expect((await keep('10.0.0.7', 'studio.local')).certificate.cert).not.toBe(before)
  // Phones trust the authority, not the single certificate, so this file must not change along
  // with the address.
  expect(readFileSync(pem('phones-authority'), 'utf8')).toBe(authority)
})

/** Whether phones take a certificate for these names that somebody has made with the key of the authority. */
async function isTrusted(...names: string[]) {
  const issuer = readFileSync(pem('phones-authority'), 'utf8')
  const key = await issueCertificate(issuer, names)
  const server = createServer({ key, cert: key }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const socket = connect({ port, host: '127.0.0.1', ca: issuer, checkServerIdentity: () => undefined })
  // `once` rejects when the socket emits an error, which is how a refused certificate turns into
  // false.
  const isTrusted = await once(socket, 'secureConnect').then(
    () => true,
    () => false,
  )
  socket.destroy()
  server.close()
  return isTrusted
}

test('who steals the key of the authority can pass for no website with it', async () => {
  const { authority } = await keepCertificate(folder, ['10.0.0.5'])
  const nearby = ['10.0.0.9', '192.168.1.7', '172.31.0.1', 'studio.local']
  const elsewhere = ['198.51.100.8', '172.32.0.1', '2001:db8::1', 'studio.example.org']
  const expectTrust = async (own: boolean) => {
    expect(await isTrusted(...nearby)).toBe(true)
    for (const name of elsewhere) expect(await isTrusted(name), name).toBe(false)
    expect(await isTrusted('198.51.100.7')).toBe(own)
  }
  await expectTrust(false)
  // Some schools give public addresses to their machines.
  const another = await keepCertificate(folder, ['198.51.100.7', 'studio.local'])
  expect(`${another.authority}`).not.toBe(`${authority}`)
  await expectTrust(true)
  // Back at a private address, the second authority stays, so phones need not learn to trust a
  // third.
  expect(await keepCertificate(folder, ['10.0.0.5'])).toMatchObject({ authority: another.authority })
})

const forwarded = {
  'x-forwarded-for': '127.0.0.1',
  'x-forwarded-host': 'studio.example.org',
  'x-forwarded-proto': 'https',
}

test.each([
  ['a proxy', '10.0.0.1', forwarded, 'https://studio.example.org', true, false],
  ['a stranger who claims to be one', '10.0.0.2', forwarded, 'http://localhost:4400', false, false],
  ['this machine', '127.0.0.1', {}, 'http://localhost:4400', false, true],
  [
    'this machine, by another name',
    '127.0.0.1',
    { host: 'studio.example.org' },
    'http://studio.example.org',
    false,
    false,
  ],
])(
  'answers to %s follow the name that was called',
  async (_, remoteAddress, more, origin, isSecure, hasProviders) => {
    // `more` comes last, so a row's own host replaces this one.
    const headers = { host: 'localhost:4400', ...more }
    const ask = (method: 'GET' | 'POST', url: string) =>
      studio.service.inject({ method, url, remoteAddress, headers })
    const settings = (await ask('GET', appServiceCalls.settings.path)).json()
    const { hostname, port } = new URL(origin)
    expect(settings).toMatchObject({
      webOrigin: origin,
      realtime: { endpoint: hostname, port: Number(port) || (isSecure ? 443 : 80), tls: isSecure },
    })
    const [cookie] = (await ask('POST', accountCalls.csrfToken.path)).cookies
    expect(cookie?.secure ?? false).toBe(isSecure)

    expect(settings.providers.apple !== null).toBe(hasProviders)
    const query = { client_id: 'quavella-studio', redirect_uri: `${origin}/apple-id-callback/` }
    const page = await ask('GET', `/signin/apple/authorize?${new URLSearchParams(query)}`)
    // The page itself has to refuse as well, not just be missing from the settings.
    expect(page.statusCode).toBe(hasProviders ? 200 : 403)
  },
)

test.each([{ 'x-forwarded-host': 'elsewhere.example' }, { 'x-forwarded-proto': 'javascript' }])(
  'refuses what a proxy passes on from a stranger: %o',
  async (wrong) => {
    // One good header is replaced at a time, so each refusal has a single cause: a name that is
    // not among the hosts, or a protocol other than http and https.
    const headers = { ...forwarded, ...wrong }
    const { statusCode } = await studio.service.inject({ url: '/login', remoteAddress: '10.0.0.1', headers })
    expect(statusCode).toBe(400)
  },
)

test('letters lead to the studio’s own name, whatever a request says', async () => {
  const [ada, visitor] = [await studio.createUser('ada'), await studio.visitor()]
  const payload = { authtoken: visitor.authToken, email: ada.email }
  await visitor.request({
    method: 'POST',
    url: '/forgotpassword',
    payload,
    headers: { host: 'localhost:6666' },
  })
  const outbox = join(studio.folder, 'outbox')
  // With an empty outbox the path would be the folder itself, and reading that fails the test.
  expect(readFileSync(join(outbox, readdirSync(outbox)[0] ?? ''), 'utf8')).toContain(
    '\nhttps://studio.example.org/resetpassword?',
  )
})
