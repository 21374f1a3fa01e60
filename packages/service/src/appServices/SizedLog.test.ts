/*
 * Writes 40 numbered records through SizedLog and checks what the two files still hold.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { SizedLog } from './SizedLog.ts'

test('keeps the latest records within its limit, also after a restart', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quavella-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'a.log')
  // A new log for each record stands for a restart, so the size must come from the disk.
  for (let number = 0; number < 40; number++) new SizedLog(file, 500).add([{ number }])
  const contents = [`${file}.old`, file].map((name) => readFileSync(name, 'utf8'))
  expect(readdirSync(folder)).toHaveLength(2)
  for (const content of contents) expect(content.length).toBeLessThanOrEqual(500)
  const numbers = Array.from(contents.join('').matchAll(/"number":(\d+)/g), ([, digits]) => Number(digits))
  expect(numbers.at(-1)).toBe(39)
  // The numbers must run up to 39 without a gap: with 20 left, they start at 40 - 20 = 20.
  expect(numbers).toEqual(numbers.map((_, index) => 40 - numbers.length + index))
})
