import { spawn } from 'node:child_process'
import { createHash, X509Certificate } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs'
import { get } from 'node:http'
import { request } from 'node:https'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { listenToEngine } from '@quavella/acp_platform/testing/listenToEngine'
import { administer } from '@quavella/service/main/administer'
import { Database } from '@quavella/service/storage/Database'
import { TestStudio } from '@quavella/service/testing/TestStudio'
import { type BrowserContext, chromium, type Page } from 'playwright-core'
import { expect, inject, onTestFinished, test } from 'vitest'
import { provideChromium } from './chromium.ts'
import { microphoneArguments } from './fakeMicrophone.ts'
import { hear } from './testing/hear.ts'

const dataFolder = mkdtempSync(join(tmpdir(), 'quavella-'))
const name = `${hostname().toLowerCase().replace(/\..*/, '')}.local`

const callsHere = `--host-resolver-rules=MAP ${name} 127.0.0.1`

async function startForPhones() {
  const env = { ...process.env, QUAVELLA_PORT: '0', QUAVELLA_DATA: dataFolder }
  const script = join(import.meta.dirname, 'phones.ts')
  const studio = spawn(process.execPath, [script], { env, stdio: ['ignore', 'pipe', 'inherit'] })
  onTestFinished(async () => {
    studio.kill()
    await once(studio, 'exit')
    rmSync(dataFolder, { recursive: true })
  })
  let output = ''
  studio.stdout.on('data', (text) => (output += text))
  // It builds the app first.
  await expect.poll(() => output, { timeout: 240_000 }).toContain('password')
  const portOf = (protocol: string) => new RegExp(`${protocol}://[\\d.]+:(\\d+)`).exec(output)?.[1]
  return {
    beginning: `http://${name}:${portOf('http')}/`,
    port: Number(portOf('https')),
    password: /password (\S+)/.exec(output)?.[1] ?? '',
  }
}

/** A new phone in the network, which trusts the certificate. */
async function takePhone(): Promise<BrowserContext> {
  const certificate = new X509Certificate(readFileSync(join(dataFolder, 'phones-certificate.pem')))
  const key = certificate.publicKey.export({ type: 'spki', format: 'der' })
  const profile = mkdtempSync(join(tmpdir(), 'quavella-'))
  const phone = await chromium.launchPersistentContext(profile, {
    executablePath: provideChromium(),
    args: [
      ...microphoneArguments(),
      callsHere,
      `--ignore-certificate-errors-spki-list=${createHash('sha256').update(key).digest('base64')}`,
    ],
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
  })
  phone.setDefaultTimeout(60_000)
  onTestFinished(async () => {
    await phone.close()
    rmSync(profile, { recursive: true })
  })
  return phone
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).tap()
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true })

test('a phone learns to trust the studio, and somebody new makes music on it with a friend', async () => {
  const { beginning, port, password } = await startForPhones()
  for (const file of ['phones-authority.pem', 'phones-certificate.pem']) {
    expect(statSync(join(dataFolder, file)).mode & 0o077).toBe(0)
  }

  const phone = await takePhone()
  const page = await phone.newPage()
  await page.goto(beginning)
  await page.getByText('This phone trusts the studio.').waitFor()
  await page.getByText('How a phone learns to trust the studio').tap()
  const certificate = page.getByRole('link', { name: 'load the certificate' }).first()
  const loading = page.waitForEvent('download')
  await certificate.tap()
  const authority = new X509Certificate(readFileSync(await (await loading).path()))
  // With what the phone has got, and nothing else, the studio is trusted.
  const asking = request({
    host: '127.0.0.1',
    servername: name,
    port,
    path: '/app/',
    ca: `${authority}`,
    headers: { host: name },
  })
  const [answer] = await once(asking.end(), 'response')
  expect(answer.resume().statusCode).toBe(200)

  // Whoever leaves out the "s" comes there, too.
  const askPlainly = async (host: string) => {
    const [answer] = await once(
      get({ host: '127.0.0.1', port, path: '/app/', headers: { host } }),
      'response',
    )
    return answer.resume().headers.location
  }
  expect(await askPlainly(`${name}:${port}`)).toBe(`https://${name}:${port}/app/`)
  expect(await askPlainly('example.org')).toBeUndefined()

  await page.getByRole('link', { name: 'Open the studio' }).tap()
  await press(page, 'Get started!')
  await field(page, 'Email').fill('nina@example.org')
  await press(page, 'Start Making Music!')
  await field(page, 'Password').fill('abcdefg1')
  const database = new Database(dataFolder)
  const query = 'SELECT captcha FROM sessions WHERE captcha IS NOT NULL'
  await expect.poll(() => database.get(query)).toBeDefined()
  await field(page, 'Repeat the text above').fill(database.get<{ captcha: string }>(query)?.captcha ?? '')
  database.close()
  await press(page, 'Sign up')
  await press(page, 'Not now')

  const settings = { port, hosts: [name], dataFolder, appFolder: '' }
  await administer(['pair', 'nina@example.org', 'musician@example.org'], settings)
  expect(await administer(['launch', 'school', 'ida'], settings)).toMatch(
    new RegExp(`\nhttps://[\\d.]+:${port}/app/launch\\?`),
  )
  const friends = await (await takePhone()).newPage()
  await friends.addInitScript(`globalThis.hear = (${listenToEngine})()`)
  await friends.goto(`https://${name}:${port}/app/login`)
  await press(friends, 'Log in with Google')
  await friends.getByText("This way in isn't set up here.").waitFor()
  await field(friends, 'Email or username').fill('musician')
  await field(friends, 'Password').fill(password)
  await press(friends, 'Log in')
  await press(friends, 'Not now')
  await page.reload()
  for (const each of [page, friends]) await press(each, 'Project: nina & musician')
  await friends.getByTestId('avatar-pile-button').waitFor()

  await page.getByText('Voice', { exact: true }).first().tap()
  await page.getByTestId('record-button').tap()
  await page.getByRole('button', { name: 'Stop recording' }).waitFor()
  await page.waitForTimeout(3000)
  await page.getByTestId('record-button').tap()
  await friends.getByText('Vocals', { exact: true }).waitFor()
  await friends.getByTestId('play-button').tap()
  const hearTake = async () => {
    // The take may arrive when its place is over.
    await friends.getByTestId('go-to-start-button').tap()
    return Math.max(await hear(friends), await hear(friends), await hear(friends))
  }
  await expect.poll(hearTake).toBeGreaterThan(0.02)
})

test('a page that isn’t secure says so, and what to do', async () => {
  const studio = new TestStudio(inject('appFolder'), { hosts: [name] })
  const { port } = new URL(await studio.service.listen({ port: 0, host: '127.0.0.1' }))
  const browser = await chromium.launch({ executablePath: provideChromium(), args: [callsHere] })
  const page = await browser.newPage()
  await page.goto(`http://${name}:${port}/app/`)
  await page.getByText("This page isn't secure").waitFor()
  expect(await page.locator('body').innerText()).toMatch(/begins with https.*npm run phones/)
  await browser.close()
  await studio.close()
})
