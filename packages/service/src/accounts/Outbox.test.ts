/*
 * Runs an outbox in a temporary folder against an SMTP server on a local port, and judges it by
 * the letters that the server took, the files that are left and the complaints on the console.
 * Tests steer the server through shared variables, which are set back before each test, so they
 * can't run at the same time. Deliveries go on in the background after a letter is written, hence
 * the polling; a letter's file is removed only after it has been sent.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { type AddressInfo, Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import timers from 'node:timers/promises'
import { SMTPServer } from 'smtp-server'
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { MailServer } from '../settings/readChoices.ts'
import { Outbox } from './Outbox.ts'

/** What the mail server takes, and how often it says first that it is busy. */
const taken: { to: string[]; content: string }[] = []
let refusals = 0
/** Milliseconds that it looks at a letter before it says that it has taken it. */
let care = 0
const server = new SMTPServer({
  socketTimeout: 3_600_000,
  onAuth: ({ username, password }, _, answer) =>
    username === 'studio' && password === 'se"cret' ? answer(null, { user: 1 }) : answer(new Error('No')),
  // Counts on below zero once the refusals are used up, which accepts everybody. With 2, two tries
  // get 451, SMTP's code for a failure that may pass, and the third goes through.
  onRcptTo: (_, __, answer) =>
    refusals-- > 0 ? answer(Object.assign(new Error('Busy'), { responseCode: 451 })) : answer(),
  // The letter is noted before the wait, so a sender that gives up meanwhile and tries again shows
  // as a second one.
  async onData(stream, { envelope }, answer) {
    taken.push({ to: envelope.rcptTo.map(({ address }) => address), content: await text(stream) })
    await timers.setTimeout(care)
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
const choose = (changes: Partial<MailServer> = {}): MailServer => {
  const from = 'Studio <studio@example.org>'
  return { host: '127.0.0.1', port, user: 'studio', password: 'se"cret', from, ...changes }
}
const openOutbox = (changes?: Partial<MailServer>) => {
  const choice = choose(changes)
  outbox = new Outbox(folder, () => choice, 20)
  return outbox.open()
}
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quavella-'))
  taken.length = refusals = care = 0
  complaints.mockClear()
})
afterEach(() => {
  outbox.close()
  rmSync(folder, { recursive: true })
})

/**
 * The link follows a line with a lone dot, which ends a message in SMTP unless it is escaped:
 * finding the link shows that nothing was cut off. Its "=" arrives as "=3D" in quoted-printable.
 */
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

test('a mail server that looks at a letter for a minute gets it once', async () => {
  const { setTimeout: limit } = Socket.prototype
  // Connections lose their patience a hundred times as fast.
  const hurry = vi.spyOn(Socket.prototype, 'setTimeout')
  onTestFinished(() => hurry.mockRestore())
  hurry.mockImplementation(function (this: Socket, time, act) {
    return limit.call(this, time / 100, act)
  })
  // 600 milliseconds against limits cut to a hundredth are like a minute against whole ones. The
  // server's own hour shrinks too, to 36 seconds, which is still enough.
  care = 600
  await openOutbox()
  outbox.write(letter)
  await expect.poll(() => readdirSync(folder)).toEqual([])
  expect(taken).toHaveLength(1)
})

test('a letter waits for a mail server that can be reached, or lets the studio in, also over a restart', async () => {
  await openOutbox({ password: 'mistaken' })
  outbox.write(letter)
  await expect.poll(() => complaints.mock.calls.join()).toMatch(/A letter waits .*refuses the user or/)
  // No polling is needed: opening has waited for the check of the mail server and its complaint.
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

test('a letter goes out when a mail server is named later', async () => {
  let choice: MailServer | undefined
  outbox = new Outbox(folder, () => choice, 20)
  outbox.write(letter)
  outbox.close()
  outbox = new Outbox(folder, () => choice, 20)
  await outbox.open()
  outbox.write({ ...letter, to: 'bo@example.org' })
  // Each try asks for the server anew, so both letters go out without another opening. Until then
  // they wait silently, since having no server is no failure.
  choice = choose()
  await expect.poll(() => readdirSync(folder)).toEqual([])
  expect(taken.flatMap(({ to }) => to).sort()).toEqual(['ada@example.org', 'bo@example.org'])
  expect(complaints).not.toHaveBeenCalled()
})

test('a letter is tried for as long as its link is good', async () => {
  const start = Date.now()
  let minutes = 0
  vi.spyOn(Date, 'now').mockImplementation(() => start + minutes * 60_000)
  vi.spyOn(timers, 'setTimeout').mockImplementation(async (time = 0) => {
    minutes += time / 60_000
  })
  // The outbox imports the wait by name, and such an import sees the spy only after this call. It
  // is repeated below once the spies are gone.
  syncBuiltinESMExports()
  onTestFinished(() => {
    vi.mocked(Date.now).mockRestore()
    vi.mocked(timers.setTimeout).mockRestore()
    syncBuiltinESMExports()
  })
  const tried: number[] = []
  outbox = new Outbox(folder, () => void tried.push(minutes))
  outbox.write(letter)
  await expect.poll(() => minutes).toBeGreaterThan(60)
  // Pauses of 1, 2, 4, 8 and then 10 minutes each time give tries at 0, 1, 3, 7, 15, 25, 35, 45
  // and 55 minutes. At 65 the letter is older than an hour and is given up, after nine tries.
  expect(tried.at(-1)).toBeGreaterThan(50)
  expect(tried.length).toBeLessThan(15)
})

test('nobody gets a letter whose link is too old', async () => {
  outbox = new Outbox(folder, () => undefined)
  // Dates the letter 3,700 seconds back, 100 more than a link lives. Only the date is faked, so
  // timers run on.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_700_000 })
  outbox.write(letter)
  vi.useRealTimers()
  outbox.write({ ...letter, to: 'bo@example.org' })
  await openOutbox()
  await expect.poll(() => taken.map(({ to }) => to)).toEqual([['bo@example.org']])
  await expect.poll(() => readdirSync(folder)).toHaveLength(1)
})

test('a letter that cannot be read harms no others', async () => {
  // A folder with a letter's name passes the checks for name and existence, and then reading it
  // throws. That happens outside the part that is tried again, so there is one complaint and the
  // delivery ends.
  mkdirSync(join(folder, '2026-12-31 0b685479-6954-4b98-8fc4-2c295996d9ba.eml'))
  await openOutbox()
  outbox.write(letter)
  await expect.poll(() => taken).toHaveLength(1)
  expect(complaints.mock.calls).toEqual([[expect.stringContaining('EISDIR')]])
})
