/*
 * Holds `localizeNumber`, which does without `Intl`, against what `toLocaleString` writes in each
 * language.
 */
import { afterAll, expect, test } from 'vitest'
import { AppLocale } from './AppLocale.ts'
import { localizeNumber } from './locale.ts'
import { LocaleSettings } from './strings.ts'

afterAll(() => LocaleSettings.setLocale(AppLocale.en))

test.each(Object.values(AppLocale))('numbers are written as they are in %s', async (locale) => {
  await LocaleSettings.setLocale(locale)
  // No grouping, as `localizeNumber` has none: 1234.5678 becomes 1234.57.
  const options = { maximumFractionDigits: 2, useGrouping: false }
  for (const value of [0, 0.004, 0.1 + 0.2, 7, 61.995, 1234.5678, 10_800]) {
    expect(localizeNumber(value, 2)).toBe(value.toLocaleString(locale, options))
  }
  // 2.96 rounds up to 3 and is written without a trailing zero.
  expect(localizeNumber(2.96, 1)).toBe((3).toLocaleString(locale))
})
