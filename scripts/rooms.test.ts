import { globSync, readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { expect, test } from 'vitest'

const root = join(import.meta.dirname, '..')
const readme = readFileSync(join(root, 'README.md'), 'utf8')
const listed = Array.from(readme.matchAll(/^\| `([a-z_]+)` +\|/gm), ([, room]) => room as string)

test('every room stands in the README, below the rooms that it imports', () => {
  const manifests = globSync('packages/*/package.json', { cwd: root })
  expect(manifests.map((manifest) => basename(dirname(manifest))).sort()).toEqual(listed.toSorted())
  for (const manifest of manifests) {
    const room = basename(dirname(manifest))
    const { dependencies } = JSON.parse(readFileSync(join(root, manifest), 'utf8'))
    const imported = Object.keys(dependencies).flatMap((name) => name.match(/^@quavella\/(.+)/)?.[1] ?? [])
    const above = listed.slice(0, listed.indexOf(room))
    expect(
      imported.filter((name) => !above.includes(name)),
      `imports of ${room} from below it`,
    ).toEqual([])
  }
})
