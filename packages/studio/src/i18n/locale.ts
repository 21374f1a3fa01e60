import { LocaleSettings } from './strings.ts'

/** The country that the device's first language names: "SE". */
export const getCountryCode = (): string | undefined => new Intl.Locale(navigator.language).region

/** A date in short digits, as the app's language writes it: 3/14/2025. */
export const localizeDate = (date: Date): string =>
  date.toLocaleDateString(LocaleSettings.getLocale(), { year: 'numeric', month: 'numeric', day: 'numeric' })
