/*
 * Gives the texts of a language on request. English is imported statically and is there from the
 * start, while the others are separate modules, fetched when first asked for.
 */
import { AppLocale } from './AppLocale.ts'
import { strings_en, type Translations } from './strings_en.ts'

/**
 * The `Record` type makes a language without a loader a type error. The paths are written out
 * because a bundler can split off only modules whose paths it can read.
 */
const loaders: Record<AppLocale, () => Promise<Translations>> = {
  // Async like the others, so that callers needn't treat English differently.
  [AppLocale.en]: async () => strings_en,
  [AppLocale.de]: async () => (await import('./strings_de.ts')).strings_de,
  [AppLocale.es]: async () => (await import('./strings_es.ts')).strings_es,
  [AppLocale.fr]: async () => (await import('./strings_fr.ts')).strings_fr,
  [AppLocale.id]: async () => (await import('./strings_id.ts')).strings_id,
  [AppLocale.it]: async () => (await import('./strings_it.ts')).strings_it,
  [AppLocale.nlNl]: async () => (await import('./strings_nl_NL.ts')).strings_nl_NL,
  [AppLocale.no]: async () => (await import('./strings_no.ts')).strings_no,
  [AppLocale.pl]: async () => (await import('./strings_pl.ts')).strings_pl,
  [AppLocale.ptBr]: async () => (await import('./strings_pt_BR.ts')).strings_pt_BR,
  [AppLocale.sv]: async () => (await import('./strings_sv.ts')).strings_sv,
  [AppLocale.tr]: async () => (await import('./strings_tr.ts')).strings_tr,
}

/** Only English comes with the app's first script. */
export const loadTranslations = (locale: AppLocale): Promise<Translations> => loaders[locale]()
