/*
 * Runs the README's TypeScript examples in a child Node process and compares the printed text with
 * the README's single unlabelled code block.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'

const room = join(import.meta.dirname, '..')

test('the example in the README prints what the README says', () => {
  const parts = readFileSync(join(room, 'README.md'), 'utf8').split(/^```/m)
  // Splitting at the fences puts the contents of the blocks at odd indexes, each beginning with
  // its language.
  const blocksIn = (language: string) =>
    parts.flatMap((part, index) =>
      index % 2 === 1 && part.startsWith(`${language}\n`) ? part.slice(language.length + 1) : [],
    )
  const output = execFileSync(process.execPath, ['--input-type=module-typescript', '-'], {
    cwd: room,
    input: blocksIn('ts').join('\n'),
    encoding: 'utf8',
  })
  expect([output]).toEqual(blocksIn(''))
})
