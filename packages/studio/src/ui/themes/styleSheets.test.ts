/*
 * Generates type.css from the typeScale table and holds it to a snapshot, then checks the style
 * sheets and code under the root against shared conventions. The sources are read once, when the
 * module loads, and searched as plain text with regular expressions, so nothing is parsed. The
 * rule tests gather offenders and expect an empty list, so that a failure prints the file and the
 * text found.
 */
import { globSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { fontFamily, typeScale } from './typeScale.ts'

/**
 * `labelMedium` becomes `label-medium`, the form in which style sheets compose it.
 */
const kebab = (name: string) => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)

/** So that texts are as large as the user has set in the browser or the phone. */
const rem = (pixels: number) => `${pixels / 16}rem`

const typeCss = () => {
  // Letter spacing is written relative to the font size, so it grows with it: -1.11 at size 37
  // gives -0.03em. A spacing of 0 falls through `&&` and is written as a bare 0.
  const styles = Object.entries(typeScale).map(
    ([style, { weight, size, lineHeight, letterSpacing }]) =>
      `  .${kebab(style)} {\n    font: ${weight} ${rem(size)} / ${rem(lineHeight)} var(--font);\n    letter-spacing: ${letterSpacing && `${Number((letterSpacing / size).toFixed(4))}em`};\n  }\n`,
  )
  return `/* Made from the table in typeScale.ts: after a change there, \`npx vitest run styleSheets -u\` writes it anew. */\n
:root {\n  --font: ${fontFamily};\n}\n\n@layer base {\n${styles.join('\n')}}\n`
}

test('the text styles are those of the table', async () => {
  await expect(typeCss()).toMatchFileSnapshot('./type.css')
})

const root = join(import.meta.dirname, '../..')
/**
 * Paths stay relative to the root, since the layer test joins them with import paths and looks the
 * result up among them.
 */
const files = globSync('**/*.{css,ts,tsx}', { cwd: root })
  .filter((file) => !file.includes('.test.'))
  .map((file) => ({ file, text: readFileSync(join(root, file), 'utf8') }))
const styleSheets = files.filter(({ file }) => file.endsWith('.css'))
const code = files.filter(({ file }) => !file.endsWith('.css'))

/**
 * The first capture group becomes the name. Patterns need the `g` flag, without which `matchAll`
 * throws.
 */
const find = (where: typeof files, pattern: RegExp) =>
  where.flatMap(({ file, text }) => Array.from(text.matchAll(pattern), ([, name = '']) => ({ file, name })))

const textStyles = Object.keys(typeScale).map(kebab)

test('every text style that a style sheet composes exists', () => {
  const composed = find(styleSheets, /composes: *([\w-]+) from global/g)
  expect(composed.filter(({ name }) => !textStyles.includes(name))).toEqual([])
})

test('code leaves text styles to style sheets, where the last test sees them', () => {
  expect(find(code, new RegExp(`className=.*\\b(${textStyles.join('|')})\\b`, 'g'))).toEqual([])
})

test('no text keeps a size of its own when the user wants larger ones', () => {
  // The lookahead lets `font-size: max(16px, 1rem)` through, while `font-size: 14px` is caught.
  expect(find(styleSheets, /((?:font|font-size|line-height|letter-spacing): (?!max\()[^;]*\dpx)/g)).toEqual(
    [],
  )
})

test('every variable that a style sheet reads without a fallback is set somewhere', () => {
  const set = new Set([
    ...find(styleSheets, /(--[\w-]+):/g).map(({ name }) => name),
    ...find(code, /'(--[\w-]+)'/g).map(({ name }) => name),
  ])
  // The bracket must close right after the name, so `var(--gap, 8px)` is not collected.
  const read = find(styleSheets, /var\((--[\w-]+)\)/g)
  expect(read.filter(({ name }) => !set.has(name))).toEqual([])
})

test('what screens may change of a control lies in a layer, below their own rules', () => {
  const open = [
    ...find(styleSheets, /composes: *([\w-]+ from "[^"]+)"/g).map(({ file, name }) => {
      // The capture runs from the rule to the end of the path, as in `button from
      // "./Button.module.css`, and is cut in two here.
      const [rule = '', sheet = ''] = name.split(' from "')
      return { sheet: join(dirname(file), sheet), rule }
    }),
    ...code.flatMap(({ file, text }) =>
      Array.from(text.matchAll(/\$\{(\w+)\.(\w+)\} \$\{className\}/g), ([, styles = '', rule = '']) => {
        const [, sheet = ''] = new RegExp(`import ${styles} from '(.+)'`).exec(text) ?? []
        return { sheet: join(dirname(file), sheet), rule }
      }),
    ),
  ]
  // Guards against patterns that no longer match anything, with which the last check would pass on
  // an empty list.
  expect(open.length).toBeGreaterThan(20)
  const textOf = new Map(styleSheets.map(({ file, text }) => [file, text]))
  // A rule that starts its line counts as outside a layer, an indented one as inside. A sheet that
  // cannot be found is replaced by text that matches, so it fails too.
  const isOutside = ({ sheet, rule }: (typeof open)[number]) =>
    new RegExp(`^\\.${rule}\\b`, 'm').test(textOf.get(sheet) ?? `.${rule}`)
  expect(open.filter(isOutside)).toEqual([])
})
