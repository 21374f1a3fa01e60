import { AppLocale } from './AppLocale.ts'
import { LocaleSettings } from './strings.ts'

/** The languages in which the app is offered; the others are translated but not released. */
export const supportedAppLocales: readonly AppLocale[] = [AppLocale.en, AppLocale.sv]

const aliases: Record<string, string> = { nb: 'no', nn: 'no' }

function languageOf(tag: string): string {
  const language = tag.toLowerCase().replace(/[-_].*/, '')
  return aliases[language] ?? language
}

/** The first of the user's languages that is offered, whatever its country; else English. */
export function resolveAppLocale(tags: readonly string[], offered = supportedAppLocales): AppLocale {
  const locales = tags.map((tag) => offered.find((locale) => languageOf(locale) === languageOf(tag)))
  return locales.find((locale) => locale !== undefined) ?? AppLocale.en
}

export const LocaleChangeObserver = {
  /** Keeps the app in the device's language from now on. Start-up waits until the first texts are there. */
  start(): Promise<void> {
    const follow = () => LocaleSettings.setLocale(resolveAppLocale(navigator.languages))
    addEventListener('languagechange', follow)
    return follow()
  },
}
