/*
 * Generates tokens.css from the tamaroTokens table and holds it to a snapshot, then samples the
 * table through the two lookups, tamaroColor for painting and themedColor for element styles.
 */
import { expect, test } from 'vitest'
import { tamaroColor, themedColor } from './tamaroColor.ts'
import { tamaroTokens } from './tamaroTokens.ts'

const kebab = (name: string) => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)

const origin =
  '/* Made from the table in tamaroTokens.ts: after a change there, `npx vitest run tamaroTokens -u` writes it anew. */\n\n'

const tokensCss = () =>
  origin +
  Object.entries(tamaroTokens)
    .map(([set, colors]) => {
      // A pair becomes `light-dark(light, dark)`, which the browser resolves by the `color-scheme`
      // in force; a single string is written as it is.
      const lines = Object.entries<string | readonly string[]>(colors).map(
        ([token, color]) =>
          `  --${kebab(token)}: ${typeof color === 'string' ? color : `light-dark(${color.join(', ')})`};\n`,
      )
      const selector = `[data-theme-set="${set}"]`
      // The base set also goes on `:root`, so elements outside any `data-theme-set` still find its
      // variables.
      return set === 'base'
        ? `:root {\n  color-scheme: light dark;\n}\n\n:root,\n${selector} {\n${lines.join('')}}\n`
        : `${selector} {\n${lines.join('')}}\n`
    })
    .join('\n')

test('the styles hold the colours of the table', async () => {
  await expect(tokensCss()).toMatchFileSnapshot('./tokens.css')
})

// The royalBlue row repeats one colour, for which themedColor must answer the plain string without
// `light-dark()`.
test.each([
  ['base', 'textBase', '#2d2d2d', '#e6e6e6'],
  ['inverted', 'textSubdued', '#a8a8b3', '#4d4d4d'],
  ['royalBlue', 'backgroundBase', '#54c0f6', '#54c0f6'],
  ['secondaryBase', 'decorativeBase', '#d3d3d5', '#323236'],
] as const)('%s %s', (set, token, light, dark) => {
  expect(tamaroColor('light', token as 'textBase', set)).toBe(light)
  expect(tamaroColor('dark', token as 'textBase', set)).toBe(dark)
  expect(themedColor(token as 'textBase', set)).toBe(light === dark ? light : `light-dark(${light}, ${dark})`)
})

test('a token that the set leaves out fails by name', () => {
  // @ts-expect-error The compiler refuses it too.
  expect(() => tamaroColor('light', 'textSubdued', 'primary')).toThrow(
    'Color for token ColorToken.textSubdued in theme set ThemeSet.primary is not defined.',
  )
})
