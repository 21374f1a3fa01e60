import type { RichText } from './richText.ts'
import type { Translations } from './strings_en.ts'

/** A text with parameters is a function of them, by their names. */
export type Text = string | ((parameters: Record<string, unknown>) => string | RichText)

/** All texts of a language by their key paths, such as `studio.moveRegion`. */
export const flatTexts = (translations: Translations): ReadonlyMap<string, Text> =>
  new Map(listTexts(translations, ''))

function* listTexts(node: object, path: string): Generator<[string, Text]> {
  for (const [key, value] of Object.entries(node)) {
    if (typeof value === 'object') yield* listTexts(value, `${path}${key}.`)
    else yield [path + key, value]
  }
}
