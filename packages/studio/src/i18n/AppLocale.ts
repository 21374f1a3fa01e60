/** The languages that have texts, as the tags that `Intl` and the `lang` attribute take. */
export const AppLocale = {
  en: 'en',
  de: 'de',
  es: 'es',
  fr: 'fr',
  id: 'id',
  it: 'it',
  nlNl: 'nl-NL',
  no: 'no',
  pl: 'pl',
  ptBr: 'pt-BR',
  sv: 'sv',
  tr: 'tr',
} as const
export type AppLocale = (typeof AppLocale)[keyof typeof AppLocale]
