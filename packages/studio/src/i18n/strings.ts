import { Logger } from '@quavella/qlogger/Logger'
import { Listeners } from '@quavella/qutils/Listeners'
import { AppLocale } from './AppLocale.ts'
import { loadTranslations } from './loadTranslations.ts'
import { strings_en, type Translations } from './strings_en.ts'

/** The texts of the current language. Read them where they are shown: a text that is kept keeps its language. */
export let t: Translations = strings_en

const logger = new Logger('LocaleSettings')
const loaded = new Map<AppLocale, Translations>([[AppLocale.en, strings_en]])
const changes = new Listeners<AppLocale>()
let wanted: AppLocale = AppLocale.en
let current: AppLocale = AppLocale.en

function show(locale: AppLocale) {
  if (locale === current) return
  current = locale
  t = loaded.get(locale) ?? strings_en
  changes.call(locale)
}

/** Its operations may be handed on as functions. */
export const LocaleSettings = {
  /** The language of `t`, also the one in which to write dates and numbers. */
  getLocale: (): AppLocale => current,

  /** Switches at once if the language was loaded before. Until it is, and if that fails, the texts are English. */
  async setLocale(locale: AppLocale): Promise<void> {
    wanted = locale
    if (!loaded.has(locale)) {
      show(AppLocale.en)
      try {
        loaded.set(locale, await loadTranslations(locale))
      } catch (error) {
        logger.warn(`The texts of ${locale} could not be loaded`, error)
        return
      }
    }
    if (locale === wanted) show(locale)
  },

  /** The same for callers that do not wait. */
  setLocaleSync(locale: AppLocale): AppLocale {
    LocaleSettings.setLocale(locale)
    return locale
  },

  /** Calls back after each change of the language of `t`, until the returned function is called. */
  subscribe: (listener: (locale: AppLocale) => void): (() => void) => changes.add(listener),
}
