import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { SMTPServer } from 'smtp-server'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { MailServer } from '../storage/readChoices.ts'
import { Outbox } from './Outbox.ts'

/** What the mail server takes, and how often it says first that it is busy. */
const taken: { to: string[]; content: string }[] = []
let refusals = 0
const server = new SMTPServer({
  onAuth: ({ username, password }, _, answer) =>
    username === 'studio' && password === 'se"cret' ? answer(null, { user: 1 }) : answer(new Error('No')),
  onRcptTo: (_, __, answer) =>
    refusals-- > 0 ? answer(Object.assign(new Error('Busy'), { responseCode: 451 })) : answer(),
  async onData(stream, { envelope }, answer) {
    taken.push({ to: envelope.rcptTo.map(({ address }) => address), content: await text(stream) })
    answer()
  },
})
let port = 0
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  port = (server.server.address() as AddressInfo).port
})
afterAll(() => new Promise<void>((resolve) => server.close(resolve)))

let folder: string
let outbox: Outbox
const complaints = vi.spyOn(console, 'error').mockImplementation(() => {})
const openOutbox = (changes: Partial<MailServer> = {}) => {
  const from = 'Studio <studio@example.org>'
  const choice = { host: '127.0.0.1', port, user: 'studio', password: 'se"cret', from, ...changes }
  outbox = new Outbox(folder, () => choice, 20)
  return outbox.open()
}
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quavella-'))
  taken.length = refusals = 0
  complaints.mockClear()
})
afterEach(() => {
  outbox.close()
  rmSync(folder, { recursive: true })
})

const letter = { to: 'ada@example.org', subject: 'Héllo', text: 'Dear Ådä,\n\n.\nhttps://example.org/?a=b' }

test('a letter goes out as it was written, once, when the mail server has been busy', async () => {
  refusals = 2
  await openOutbox()
  outbox.write(letter)
  await expect.poll(() => readdirSync(folder)).toEqual([])
  const [{ to, content = '' } = {}, ...more] = taken
  expect([to, more]).toEqual([['ada@example.org'], []])
  expect(content).toMatch(/^From: Studio <studio@example\.org>\r$/m)
  expect(content).toMatch(/^Subject: =\?UTF-8\?Q\?H=C3=A9llo\?=\r$/m)
  expect(content).toMatch(/^Message-ID: <[\da-f-]+@example\.org>\r$/m)
  expect(content).toContain('https://example.org/?a=3Db')
  expect(complaints.mock.calls.flat().join()).toMatch(/answers 451.*answers 451/)
})

test('a letter waits for a mail server that can be reached, or lets the studio in, also over a restart', async () => {
  await openOutbox({ password: 'mistaken' })
  outbox.write(letter)
  await expect.poll(() => complaints.mock.calls.join()).toMatch(/A letter waits .*refuses the user or/)
  expect(complaints.mock.calls.join()).toMatch(/No letters go out: .*refuses the user or the password/)
  expect(complaints.mock.calls.join()).not.toMatch(/mistaken|ada@/)
  outbox.close()
  await openOutbox({ port: 1 })
  await expect.poll(() => complaints.mock.calls.join()).toMatch(/A letter waits .*ECONNREFUSED/)
  outbox.close()
  expect(readdirSync(folder)).toHaveLength(1)
  await openOutbox()
  await expect.poll(() => readdirSync(folder)).toEqual([])
  expect(taken).toHaveLength(1)
})

test('nobody gets a letter whose link is too old', async () => {
  outbox = new Outbox(folder, () => undefined)
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_700_000 })
  outbox.write(letter)
  vi.useRealTimers()
  outbox.write({ ...letter, to: 'bo@example.org' })
  await openOutbox()
  await expect.poll(() => taken.map(({ to }) => to)).toEqual([['bo@example.org']])
  await expect.poll(() => readdirSync(folder)).toHaveLength(1)
})
