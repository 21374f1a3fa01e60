import { roundToPrecision } from '@quavella/qutils/numbers'
import type { Country } from '@quavella/qv_api_client/contract/account'
import { AppLocale } from './AppLocale.ts'
import { LocaleSettings } from './strings.ts'

/** The country that the device's first language names: "SE". Some devices have a language without a proper name. */
export const getCountryCode = (): string | undefined => /-([A-Z]{2})\b/.exec(navigator.language)?.[1]

/** A date in short digits, as the app's language writes it: 3/14/2025. */
export const localizeDate = (date: Date): string =>
  date.toLocaleDateString(LocaleSettings.getLocale(), { year: 'numeric', month: 'numeric', day: 'numeric' })

/**
 * A number that isn't negative, with at most so many digits after the sign that the app's language has for that: 1.86.
 * Songs open with it, and the first use of the browser's own way takes a phone some tenths of a second.
 */
export function localizeNumber(value: number, decimals: number): string {
  const text = String(roundToPrecision(value, 10 ** decimals))
  return LocaleSettings.getLocale() === AppLocale.en ? text : text.replace('.', ',')
}

/** Countries as the app's language calls them, in its order. */
export function localizeCountries(countries: readonly Country[]): readonly Country[] {
  const locale = LocaleSettings.getLocale()
  const names = new Intl.DisplayNames(locale, { type: 'region' })
  return countries
    .map(({ code, name }) => ({ code, name: names.of(code) ?? name }))
    .toSorted((one, other) => one.name.localeCompare(other.name, locale))
}
