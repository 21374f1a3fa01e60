/*
 * Checks readChoices by rewriting one settings.json in a temporary folder. The order of the tests
 * matters: readChoices remembers the last good reading by folder, and throws only while there is
 * none. The refusals therefore come first, before the second test stores a good reading.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { readChoices } from './readChoices.ts'
import { SetupError } from './SetupError.ts'

const folder = mkdtempSync(join(tmpdir(), 'quavella-'))
afterAll(() => rmSync(folder, { recursive: true }))

const mailServer = { host: 'mail.example.org', password: 's3cret', from: 'Studio <studio@example.org>' }

// Strings are written as they stand, to allow broken JSON; objects are stringified. The last case
// has two faults, which one sentence must tell together.
test.each([
  ['{"mailServer": {"password": s3cret}}', /is no JSON/],
  ['{"mailServer": {"password": "s3cret"', /is no JSON/],
  ['[]', /must be an object/],
  [{ mialServer: mailServer }, /without "mialServer"/],
  [{ mailServer: { ...mailServer, pasword: 's3cret' } }, /"mailServer" must be an object without "pasword"/],
  [{ mailServer: { ...mailServer, port: '25' } }, /"mailServer" must be an object with an integer as "port"/],
  [{ mailServer: { ...mailServer, from: 's3cret' } }, /an e-mail address as "from"/],
  [
    { googleClient: { id: 'x' }, minimumVersion: 's3cret' },
    /"minimumVersion" must be a version.*"googleClient" must be/,
  ],
])('%j is refused in a sentence that shows no secret', (content, sentence) => {
  writeFileSync(
    join(folder, 'settings.json'),
    typeof content === 'string' ? content : JSON.stringify(content),
  )
  const read = () => readChoices(folder)
  expect(read).toThrow(SetupError)
  expect(read).toThrow(sentence)
  // The marker stands in the refused content, so a message that quoted the file would fail here.
  expect(read).not.toThrow('s3cret')
})

test('a mistake that is made while the service runs leaves all as it was, and is told once', () => {
  const complaints = vi.spyOn(console, 'error').mockReturnValue()
  const write = (content: string) => writeFileSync(join(folder, 'settings.json'), content)
  write('{"minimumVersion": "1.2.0"}')
  expect(readChoices(folder)).toEqual({ minimumVersion: '1.2.0' })
  for (const mistake of ['', '{"minimumVersion": 2}']) {
    write(mistake)
    // The second reading meets the same fault and stays silent: four readings make two complaints.
    for (let reading = 0; reading < 2; reading++) {
      expect(readChoices(folder)).toEqual({ minimumVersion: '1.2.0' })
    }
  }
  expect(complaints.mock.calls).toEqual([
    [expect.stringMatching(/is no JSON/)],
    [expect.stringMatching(/must be a text/)],
  ])
  // A good file replaces the remembered choices entirely, so the old minimumVersion goes.
  write('{}')
  expect(readChoices(folder)).toEqual({})
  complaints.mockRestore()
})
