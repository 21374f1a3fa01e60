import { globSync, readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { expect, test } from 'vitest'

const root = join(import.meta.dirname, '..')
const packages = join(root, 'packages')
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

const aside = /\.(test|bench|demo)\.|\/testing\//

/** What each file of a package imports from the same package, also as a type, later, or by a pattern. */
function importsOf(room: string): [from: string, to: string][] {
  const files = globSync(`${room}/src/**/*.{ts,tsx}`, { cwd: packages }).filter((file) => !aside.test(file))
  const find = (name: string, folder: string): string[] => {
    const [, own] = name.split(`@quavella/${room}/`)
    if (own) return [`${room}/src/${own}.ts`]
    if (!name.startsWith('.')) return []
    const path = join(folder, name)
    return name.includes('*') ? globSync(path, { cwd: packages }) : [path]
  }
  return files.flatMap((file) => {
    const named = readFileSync(join(packages, file), 'utf8').matchAll(
      /(?:from |import |import\(|import\.meta\.glob(?:<.*?>)?\()\s*'(.*?)'/g,
    )
    return Array.from(named, ([, name = '']) => find(name, dirname(file)))
      .flat()
      .map((to): [string, string] => [file, to])
  })
}

/** Of each folder, what in it imports what beside it; a name with a slash is a folder. */
function arrowsByFolder(imports: readonly [string, string][]) {
  const folders = new Map<string, Map<string, Set<string>>>()
  for (const [from, to] of imports) {
    const [a, b] = [from.split('/'), to.split('/')]
    const depth = a.findIndex((name, index) => name !== b[index])
    if (depth < 0) continue
    const nameAt = (path: string[]) => `${path[depth]}${path.length - 1 > depth ? '/' : ''}`
    const folder = a.slice(0, depth).join('/')
    const arrows = folders.get(folder) ?? new Map<string, Set<string>>()
    folders.set(folder, arrows)
    arrows.set(nameAt(a), (arrows.get(nameAt(a)) ?? new Set()).add(nameAt(b)))
  }
  return folders
}

/** The way from a room back to itself, if there is one. */
function findRound(arrows: Map<string, Set<string>>, room: string): string[] | undefined {
  const ways = [[room]]
  const seen = new Set<string>()
  for (const way of ways) {
    for (const next of arrows.get(way.at(-1) ?? '') ?? []) {
      if (next === room) return [...way, room]
      if (!seen.has(next)) ways.push([...way, next])
      seen.add(next)
    }
  }
  return undefined
}

test.each(globSync('*', { cwd: packages }).sort())('the folders of %s import one way', (room) => {
  const rounds = [...arrowsByFolder(importsOf(room))].flatMap(([folder, arrows]) =>
    [...arrows.keys()]
      .filter((name) => name.endsWith('/'))
      .flatMap((name) => findRound(arrows, name)?.join(' → ') ?? [])
      .map((round) => `${folder}: ${round}`),
  )
  expect(rounds).toEqual([])
})
