/*
 * Builds the icon sprite from our own drawings and Lucide's files and compares it with icons.svg,
 * the file that TamaroIcon cuts into single drawings. It also checks how icon names from data are
 * matched.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { lucideNames, ownDrawings } from './iconDrawings.ts'
import { TamaroIconName } from './TamaroIconName.ts'

/**
 * Asks Node where the package lies instead of assuming a path to node_modules.
 */
const lucide = dirname(createRequire(import.meta.url).resolve('lucide-static/package.json'))

/**
 * Leaves digits alone, unlike `words` in TamaroIconName.ts: 'arrowDown' gives 'arrow-down', but
 * 'award1' stays 'award1' and so needs an entry in `lucideNames`.
 */
const kebab = (name: string) => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)

function shapesOf(name: TamaroIconName) {
  // Our own drawing wins, even where Lucide has an icon of that name, as with 'heart'.
  const drawing = ownDrawings[name]
  if (drawing) {
    const { lines, solid } = drawing
    return `${lines ? `<path d="${lines}"/>` : ''}${solid ? `<path fill="currentColor" d="${solid}"/>` : ''}`
  }
  // A name that leads to no file throws here, so an icon without a drawing can't slip into the
  // sprite.
  const file = readFileSync(join(lucide, `icons/${lucideNames[name] ?? kebab(name)}.svg`), 'utf8')
  const [, shapes = ''] = /<svg[^>]*>(.*)<\/svg>/s.exec(file) ?? []
  // Puts the shapes on one line. The pattern in TamaroIcon has no `s` flag, so its dot stops at a
  // line break and it would miss a symbol that spans several lines.
  return shapes.replace(/\s*\n\s*/g, '').replaceAll(' />', '/>')
}

/**
 * TamaroIcon looks for exactly this opening tag, so a change to its attributes or their order has
 * to be made there too.
 */
const symbolOf = (name: TamaroIconName) =>
  `<symbol id="${name}" viewBox="0 0 24 24">${shapesOf(name)}</symbol>\n`

/** `vitest run -u` writes the sprite anew. */
test('the sprite holds a drawing of every icon', async () => {
  const notice = '<!-- Most icons are by Lucide, under the ISC licence: see licenses.txt. -->'
  const symbols = TamaroIconName.all.map(symbolOf).join('')
  await expect(
    `<svg xmlns="http://www.w3.org/2000/svg">\n<title>Icons</title>\n${notice}\n${symbols}</svg>\n`,
  ).toMatchFileSnapshot('./icons.svg')
})

// The last two lack the "ic-" that a name needs, so they fall back to 'add'.
test.each([
  ['ic-instrument-guitar', 'instrumentGuitar'],
  ['ic-instrument-808', 'instrument808'],
  ['ic-808', 'eightOhEight'],
  ['ic-award-1', 'award1'],
  ['instrument-guitar', 'add'],
  ['', 'add'],
])('the icon named "%s" is %s', (name, icon) => {
  expect(TamaroIconName.fromName(name)).toBe(icon)
})
