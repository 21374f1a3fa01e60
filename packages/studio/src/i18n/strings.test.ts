/*
 * Compares the texts of each language with the English ones, and checks how the app chooses and
 * switches its language. All languages are loaded first and flattened into maps from key path to
 * text, which the tests then compare key by key. Texts with parameters are functions, so `write`
 * calls them with parameters that print their own names. The lists of expected differences are
 * exact in both directions: a new difference fails, and so does an entry that no longer applies.
 */
import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, describe, expect, test } from 'vitest'
import { AppLocale } from './AppLocale.ts'
import { flatTexts, type Text } from './flatTexts.ts'
import { loadTranslations } from './loadTranslations.ts'
import { resolveAppLocale } from './locale_activation.ts'
import type { RichText } from './richText.ts'
import { LocaleSettings, t } from './strings.ts'
import { strings_en } from './strings_en.ts'
import { strings_sv } from './strings_sv.ts'

const locales = Object.values(AppLocale)
const translated = locales.filter((locale) => locale !== AppLocale.en)
/**
 * Empty until `beforeAll` has run. Tables for `test.each` are built before that, so they can hold
 * keys but no texts.
 */
const texts = {} as Record<AppLocale, ReadonlyMap<string, Text>>

beforeAll(async () => {
  for (const locale of locales) texts[locale] = flatTexts(await loadTranslations(locale))
})

/**
 * React keeps a single child as it is and several as an array; this makes an array of both.
 */
const piecesOf = (text: RichText) => [text.props.children].flat()

/** Each parameter stands for itself: `Undo {name}`. Links also show their words. */
const parameters = new Proxy<Record<string, unknown>>(
  {},
  {
    // A function with its own `toString` serves both uses. Put into a text, `name` gives `{name}`;
    // called as a link with its words, `terms` gives `{terms:terms of use}`.
    get: (_, name) =>
      Object.assign((words: string) => `{${String(name)}:${words}}`, { toString: () => `{${String(name)}}` }),
  },
)

/**
 * Makes one comparable string of any text. A missing text becomes "undefined" instead of throwing,
 * so the comparison fails and shows its key.
 */
function write(text: Text | undefined): string {
  if (typeof text !== 'function') return String(text)
  const written = text(parameters)
  return typeof written === 'string' ? written : piecesOf(written).join('')
}

/** Where the parameters stand between the words: `… name …`. */
const arrangementOf = (text: Text | undefined) =>
  write(text)
    .split(/(\{.*?\})/)
    .filter((piece) => piece)
    .map((piece) => /^\{(\w+)/.exec(piece)?.[1] ?? '…')
    .join(' ')

/**
 * Keys come in the order in which the language lists its texts. Callers sort them where that order
 * shouldn't count.
 */
const keysWhere = (locale: AppLocale, test: (text: Text, key: string) => boolean) =>
  [...texts[locale]].filter(([key, text]) => test(text, key)).map(([key]) => key)

describe('English', () => {
  // Nothing is trimmed or escaped: an empty name leaves the space after "Undo", and quotes within
  // a name stay as they are.
  test('writes parameters as they come', () => {
    const { organizer, studio, common } = strings_en
    expect(studio.undoName({ name: '' })).toBe('Undo ')
    expect(common.undoAction({ name: '' })).toBe('Undo: ')
    expect(studio.copiedNamed({ name: ' a "b" ' })).toBe('Copied " a "b" "')
    expect(studio.bpmInKey({ bpm: 92.5, key: 'F#m' })).toBe('92.5 bpm in F#m')
    expect(organizer.deleteProjectConfirm({ title: '' })).toBe("Do you want to delete project ''?")
  })

  test('puts links between the words of a text', () => {
    const built: string[] = []
    const link = (words: string) => {
      built.push(words)
      return words
    }
    // The links are given in another order than the sentence has them, to show that they are
    // matched by name. `built` then records the order in which the text calls them.
    const footer = strings_en.user.signup.footerTerms({ licenses: link, privacy: link, terms: link })
    expect(piecesOf(footer).join('')).toBe(
      "By signing up, I agree to the terms of use & privacy policy. We're using these software licenses.",
    )
    expect(built).toEqual(['terms of use', 'privacy policy', 'software licenses'])
    // One run of words and one link, without an empty piece at either end.
    expect(piecesOf(strings_en.app.leaveDiscord({ discord: link }))).toHaveLength(2)
  })
})

test('texts are found by their key paths, and nothing else is', () => {
  for (const locale of locales) {
    expect(texts[locale].size).toBe(texts.en.size)
    // Paths that lead to no text, such as `studio`, which is a whole group. A plain object would
    // find `constructor` on its prototype; a map doesn't.
    for (const path of ['', 'studio', 'organizer.sortMode', 'studio.none', 'constructor']) {
      expect(texts[locale].get(path)).toBeUndefined()
    }
  }
  expect(texts.sv.get('organizer.projects.newButton')).toBe('Nytt')
  expect(write(texts.en.get('studio.redoName'))).toBe('Redo {name}')
})

// Reads the sources instead of rendering them: a label in quotes is fixed, while a translated one
// stands in braces and isn't matched. The product's name is the one label that may stay.
test('what screen readers call a control is translated too', () => {
  const folder = join(import.meta.dirname, '..')
  const screens = globSync('**/*.tsx', { cwd: folder, exclude: ['**/*Demo.tsx', '**/*.{demo,test}.tsx'] })
  const names = screens.flatMap((path) =>
    [...readFileSync(join(folder, path), 'utf8').matchAll(/(?:aria-label|tooltip)="(.*?)"/g)].map(
      ([, name]) => `${path}: ${name}`,
    ),
  )
  expect(names).toEqual(['screens/account/start/Start.tsx: Quavella'])
})

describe('the translations', () => {
  // Key paths separated by white space, for texts that are rightly the same as in English. The
  // type demands an entry for each other language, even a new one.
  const leftInEnglish: Record<Exclude<AppLocale, 'en'>, string> = {
    de: `organizer.ok user.settings.version contributor.import contributor.vocalTuner studio.solo studio.import
      studio.play studio.pause studio.bpm studio.bpmInKey studio.seconds app.welcomeSignature`,
    es: 'contributor.vocalTuner studio.solo studio.bpm studio.seconds',
    fr: `organizer.ok studio.volume studio.solo studio.pause audioProducer.volume app.welcomeSignature
      contributor.musicKeyMaj contributor.musicKeyMin studio.bpm studio.seconds`,
    id: `i18n.smokeTest user.signup.email contributor.edit contributor.vocalTuner studio.edit studio.volume
      studio.solo studio.pause studio.minor audioProducer.volume organizer.folderRowLabel studio.bpm`,
    it: `organizer.ok user.login.password user.signup.email contributor.vocalTuner contributor.musicKeyMin
      studio.volume studio.play studio.bpm studio.bpmInKey studio.seconds audioProducer.volume app.welcomeSignature`,
    'nl-NL': `organizer.openProject organizer.projectRowLabel contributor.import contributor.vocalTuner
      contributor.musicKeyMaj contributor.musicKeyMin studio.fadeIn studio.fadeOut studio.volume studio.solo
      studio.import studio.bpm studio.bpmInKey studio.seconds audioProducer.volume app.welcomeSignature`,
    no: `organizer.ok contributor.vocalTuner studio.solo studio.trimRegion app.welcomeSignature studio.bpm
      studio.seconds`,
    pl: `organizer.ok contributor.vocalTuner app.welcomeSignature organizer.folderRowLabel studio.bpm
      studio.seconds`,
    'pt-BR': `organizer.ok contributor.vocalTuner studio.fadeIn studio.fadeOut studio.volume studio.solo
      audioProducer.volume studio.bpm studio.seconds`,
    sv: 'organizer.ok studio.solo contributor.vocalTuner user.settings.version studio.bpm studio.seconds',
    tr: 'contributor.vocalTuner studio.solo contributor.musicKeyMaj contributor.musicKeyMin studio.bpm',
  }

  test.each(Object.entries(leftInEnglish))('%s leaves only these texts in English', (locale, keys) => {
    // Compares the written forms, since two functions are never equal even when they give the same
    // words.
    const same = keysWhere(locale as AppLocale, (text, key) => write(text) === write(texts.en.get(key)))
    // Both sides are sorted, so the order within the lists above is free.
    expect(same.sort()).toEqual(keys.split(/\s+/).sort())
  })

  test('place parameters and links as in English, but for these', () => {
    const effects = ['audioProducer.addEffect', 'audioProducer.adjustEffect']
    // Builds pairs of a key and its arrangement. `Undo {name}` splits into words and a parameter
    // and reads `… name`; with the name in front it reads `name …`.
    const last = (...keys: string[]) => keys.map((key) => [key, '… name'])
    const first = (...keys: string[]) => keys.map((key) => [key, 'name …'])
    const undo = ['common.undoName', 'studio.redoName', 'studio.undoName']
    const allEffects = [...effects, 'audioProducer.removedEffect']
    const presetLast = ['contributor.applyPreset', '… displayName']
    const presetFirst = ['contributor.applyPreset', 'displayName …']
    const fileFirst = ['contributor.importFile', 'fileName …']

    const expected: Record<string, string[][]> = {
      de: [...first(...undo), fileFirst],
      es: [...last(...effects), presetLast],
      fr: [...last(...effects), presetLast],
      id: [...last(...allEffects), presetLast],
      it: [...last(...effects), presetLast],
      'nl-NL': [...first(...undo, ...allEffects), presetFirst, fileFirst],
      no: [],
      pl: [...last(...allEffects), presetLast],
      'pt-BR': [...last(...effects), presetLast],
      sv: [...last(...allEffects), presetLast],
      tr: [
        ...first(...undo, ...allEffects, 'studio.copyOf'),
        presetFirst,
        fileFirst,
        ['app.leaveDiscord', '… discord …'],
        ['collaborator.invitedBy', 'fullName …'],
        ['studio.bpmInKey', 'key … bpm …'],
        ['studio.renameTrackTo', '… newName …'],
      ],
    }
    for (const locale of translated) {
      // Keeps only the keys whose arrangement differs from the English one, so a language without
      // any, like Norwegian, expects an empty list.
      const moved = keysWhere(locale, (text, key) => arrangementOf(text) !== arrangementOf(texts.en.get(key)))
      const arrangements = moved.map((key) => [key, arrangementOf(texts[locale].get(key))])
      expect(arrangements.sort(), locale).toEqual(expected[locale]?.sort())
    }
    // A single mark before the name already counts as `…`, so the arrangement can't tell it from
    // words. This makes sure that the French text has just one character on either side of the
    // name, and words only after it.
    expect(write(texts.fr.get('studio.cutNamed'))).toMatch(/^.\{name\}. \w+/)
  })

  test('name the product and break lines where English does', () => {
    for (const locale of translated) {
      for (const mark of ['Quavella', '\n']) {
        const marked = (text: Text) => write(text).includes(mark)
        // The expected keys come from English. Spanish has the mark in the first welcome title
        // where English has it in the second, so that key is exchanged.
        const expected = keysWhere(AppLocale.en, marked).map((key) =>
          locale === AppLocale.es ? key.replace('welcomeTitle2', 'welcomeTitle1') : key,
        )
        // Not sorted, so a language also has to list these keys in the order that English has.
        expect(keysWhere(locale, marked), locale).toEqual(expected)
      }
    }
  })

  // Keys that share one text in a language, so that changing one of them alone fails. Rows can
  // overlap: `common.cancel` stands in both of the first French rows and so ties `common.undo` to
  // the whole first row.
  test.each<[AppLocale, string]>([
    ['de', 'collaborator.inviteCollaborators studio.inviteCollaborator'],
    ['es', 'organizer.ok organizer.accept collaborator.accept'],
    ['es', 'organizer.goBack organizer.switchBack'],
    [
      'fr',
      'organizer.cancel contributor.cancel studio.cancel audioProducer.cancel common.cancel studio.undo',
    ],
    ['fr', 'common.cancel common.undo'],
    ['fr', 'organizer.delete contributor.delete studio.delete audioProducer.remove'],
    ['id', 'organizer.goBack organizer.switchBack'],
    ['id', 'organizer.goToProject organizer.openProject common.goToProjects'],
    ['id', 'user.settings.logOut app.leave'],
    ['id', 'collaborator.inviteCollaborators studio.inviteCollaborator'],
    ['id', 'organizer.delete contributor.delete studio.delete audioProducer.remove'],
    ['it', 'contributor.repeat studio.repeat studio.redo'],
    ['it', 'studio.cutRegion studio.trimRegion'],
    ['it', 'studio.undo studio.cancel common.undo common.cancel organizer.cancel contributor.cancel'],
    ['it', 'user.settings.logOut app.leave'],
    ['nl-NL', 'organizer.delete contributor.delete studio.delete audioProducer.remove'],
    ['nl-NL', 'studio.undo common.undo'],
    ['pt-BR', 'organizer.goBack organizer.switchBack'],
    ['pt-BR', 'user.settings.logOut app.leave'],
    ['sv', 'organizer.delete contributor.delete studio.delete audioProducer.remove'],
    ['tr', 'contributor.save studio.record'],
    ['tr', 'contributor.repeat studio.repeat studio.redo'],
  ])('%s has one text for %s', (locale, keys) => {
    // A set keeps equal strings once, so its size is 1 when all the keys have the same text.
    expect(new Set(keys.split(' ').map((key) => texts[locale].get(key))).size).toBe(1)
  })
})

describe('LocaleSettings', () => {
  // Imports are live bindings, so `t` here changes its value along with the language. Code that
  // copies it into a constant keeps the old texts.
  test('shows English until another language is loaded, and then switches at once', async () => {
    const events: AppLocale[] = []
    const unsubscribe = LocaleSettings.subscribe((locale) => events.push(locale))
    expect(t).toBe(strings_en)

    const loading = LocaleSettings.setLocale(AppLocale.sv)
    // The call alone changes nothing: the old texts stay until the new ones are loaded.
    expect(t).toBe(strings_en)
    await loading
    expect(t).toBe(strings_sv)

    LocaleSettings.setLocaleSync(AppLocale.en)
    expect(t).toBe(strings_en)
    LocaleSettings.setLocaleSync(AppLocale.sv)
    // Setting the present language again sends no event, so the four changes asked for give three
    // events.
    LocaleSettings.setLocaleSync(AppLocale.sv)
    expect(t.organizer.projects.newButton).toBe('Nytt')
    expect(events).toEqual(['sv', 'en', 'sv'])

    unsubscribe()
    // Shows that the listener is gone, and leaves English for what follows.
    LocaleSettings.setLocaleSync(AppLocale.en)
    expect(events).toHaveLength(3)
  })

  test('a language that is loaded too late does not come back', async () => {
    // Polish is still loading when Swedish is chosen. The later choice has to stand, whichever
    // texts arrive last.
    const late = LocaleSettings.setLocale(AppLocale.pl)
    LocaleSettings.setLocaleSync(AppLocale.sv)
    await late
    expect(LocaleSettings.getLocale()).toBe('sv')
    expect(t).toBe(strings_sv)
  })
})

// The fourth value is the list of offered languages. Without it the default of English and Swedish
// applies, which is why `nb-NO` gives English in one row while `nn-NO` gives Norwegian in another.
// Only the language part counts, in any case and with either separator: `SV-se` becomes `sv`,
// `en_GB` becomes `en`, and an empty tag matches nothing.
test.each<[string, string[], AppLocale, AppLocale[]?]>([
  ['Swedish of any country', ['sv-FI', 'en'], 'sv'],
  ['English of any country', ['en_GB', 'sv'], 'en'],
  ['the first language that is offered', ['', 'de-DE', 'SV-se', 'en'], 'sv'],
  ['English when none is offered', ['de-DE', 'nb-NO'], 'en'],
  ['English when the device names none', [], 'en'],
  ['both Norwegian languages', ['nn-NO'], 'no', locales],
  ['Dutch of Belgium', ['nl-BE'], 'nl-NL', locales],
])('the app takes %s', (_, tags, expected, offered) => {
  expect(resolveAppLocale(tags, offered)).toBe(expected)
})
