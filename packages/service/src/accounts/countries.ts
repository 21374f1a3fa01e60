import type { Country } from '@quavella/qv_api_client/contract/account'

const names = new Intl.DisplayNames('en', { type: 'region', fallback: 'none' })
const letters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ']
/** Unions, parts of countries and placeholders that the language tables name too. */
const noCountries = new Set('AC CP CQ DG EA EU EZ IC QO TA UN XA XB ZZ'.split(' '))

// Codes of former countries have the name of a present one, and that one's code as their region.
const isCountry = (code: string) =>
  names.of(code) !== undefined && !noCountries.has(code) && new Intl.Locale(`und-${code}`).region === code

const codes = letters.flatMap((first) => letters.map((second) => first + second)).filter(isCountry)

/** All countries by name. */
export const countries: readonly Country[] = codes
  .map((code) => ({ code, name: names.of(code) as string }))
  .sort((one, other) => one.name.localeCompare(other.name, 'en'))

const byCode = new Map(countries.map((country) => [country.code, country]))

export const countryOf = (code: string): Country | undefined => byCode.get(code)
