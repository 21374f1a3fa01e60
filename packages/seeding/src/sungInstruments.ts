/*
 * Makes sampled instruments out of a synthetic singing voice. Notes with a text go to sing, and
 * what comes back is cleaned, brought to level and laid over the keys. There are three kinds: a
 * whole phrase on a single key, a different syllable from key to key, and held vowels at several
 * roots. The table at the end maps ids to functions, so nothing is sung before one of them is
 * called.
 */
import { holdNote } from './expression.ts'
import { type KeySample, pitchName } from './keyMaps.ts'
import { previewTempo } from './presets/phrases.ts'
import { even, frequencyOf, heldOnset, inStrengths } from './recordInstrument.ts'
import { fadeOut, normalize, trim, withoutConstant } from './shaping.ts'
import { type SungNote, sing } from './singing.ts'
import type { Speaker } from './speaking.ts'
import { spreadOut } from './width.ts'

/** Beat, pitch and length of each syllable. */
const melody = (...notes: readonly (readonly [beat: number, pitch: number, length: number])[]): SungNote[] =>
  notes.map(([beat, pitch, length]) => ({ beat, pitch, length }))

/** Beats for a breath before a phrase. */
const leadBeats = 0.5

interface Phrase {
  readonly speaker: Speaker
  readonly text: string
  /**
   * One for each syllable of the text, counted from beat 0: the eleven short words of the preview
   * singer have eleven notes. The lead for the breath is added later.
   */
  readonly notes: readonly SungNote[]
}

/**
 * Because of satisfies, each entry is checked as a Phrase while the ids stay known to the
 * compiler, which then rejects a misspelt one in the table below.
 */
const phrases = {
  'preview-singer': {
    speaker: 'slt',
    text: 'we are light we are sound and the night turns round',
    notes: melody(
      ...([
        [0, 64, 0.5],
        [0.5, 64, 0.5],
        [1, 67, 1.2],
        [2.5, 64, 0.5],
        [3, 62, 0.5],
        [3.5, 60, 1.2],
      ] as const),
      ...([
        [5, 60, 0.25],
        [5.25, 62, 0.25],
        [5.5, 64, 0.75],
        [6.5, 62, 0.5],
        [7, 57, 1.4],
      ] as const),
    ),
  },
  'preview-rapper': {
    speaker: 'rms',
    text: 'keep the beat on time let it ride in line turn the bass up high now',
    notes: melody(
      ...([
        [0, 48, 0.4],
        [0.5, 47, 0.2],
        [0.75, 50, 0.6],
        [1.5, 48, 0.3],
        [2, 50, 0.7],
      ] as const),
      ...([
        [3, 48, 0.2],
        [3.25, 48, 0.2],
        [3.5, 51, 0.6],
        [4.25, 48, 0.25],
        [4.5, 46, 0.6],
      ] as const),
      ...([
        [5.25, 48, 0.2],
        [5.5, 47, 0.2],
        [5.75, 50, 0.5],
        [6.5, 48, 0.3],
        [6.75, 51, 0.6],
        [7.5, 45, 0.5],
      ] as const),
    ),
  },
} as const satisfies Record<string, Phrase>

/** How a vowel is held. */
const sung = { vibrato: 17, rate: 5.3, pulse: 0.6, breath: 1 }

/** Syllables that go well with each other in any order. */
const chops = ['hey', 'oh', 'yeah', 'na', 'ooh', 'ah', 'whoa']
/**
 * Both ends count, so 25 chops are sung.
 */
const chopKeys = { lowest: 52, highest: 76 }

/**
 * At tempo 60 a beat lasts one second, so lengths are in seconds. The note starts at 0.3 and the
 * sound runs for length + 0.6, which leaves 0.3 seconds for it to die away before trimming.
 */
const singOne = async (text: string, speaker: Speaker, pitch: number, length: number) =>
  trim(
    withoutConstant(
      await sing({
        text,
        speaker,
        notes: [{ beat: 0.3, length, pitch }],
        tempo: 60,
        beats: length + 0.6,
      }),
    ),
    heldOnset,
  )

async function singChops(): Promise<KeySample[]> {
  const samples: KeySample[] = []
  // Each chop sounds on its own key alone, except at the ends: the lowest also answers for
  // everything from 0 to 52, the highest from 76 to 127, so no key is silent.
  for (let key = chopKeys.lowest; key <= chopKeys.highest; key++)
    samples.push({
      name: `${chopAt(key)}-${pitchName(key).toLowerCase()}`,
      sound: fadeOut(await singOne(chopAt(key), 'slt', key, 0.42), 0.08),
      root: key,
      keys: [key === chopKeys.lowest ? 0 : key, key === chopKeys.highest ? 127 : key],
    })
  return even(samples)
}

/**
 * Steps of 3 through 7 syllables meet all of them before one returns, since the two numbers have
 * no common divisor: key 52 gives 156 % 7 = 2, "yeah", and key 53 gives 5, "ah". With 6 or 9
 * syllables only every third would be heard.
 */
const chopAt = (key: number) => chops[(key * 3) % chops.length] as string

async function singVowel(word: string, speaker: Speaker, roots: readonly number[]): Promise<KeySample[]> {
  // The roots are sung side by side, but Promise.all keeps the results in the order of the roots.
  const notes = await Promise.all(
    roots.map(async (root) => {
      // Five seconds give holdNote enough of a steady vowel to work on.
      const { sound, loop } = holdNote(await singOne(word, speaker, root, 5), frequencyOf(root), sung)
      // Where no loop was found, the field is left out altogether instead of being undefined.
      return { root, sound: spreadOut(sound, -6), ...(loop && { loop }) }
    }),
  )
  // The outer list has a single row, as every vowel is sung at one strength only.
  return inStrengths([notes])
}

async function singPhrase({ speaker, text, notes }: Phrase): Promise<KeySample[]> {
  // Copies the notes, since the phrases are shared constants. A note at beat 0 moves to 0.5.
  const late = notes.map((note) => ({ ...note, beat: note.beat + leadBeats }))
  const vibrato = speaker === 'slt' ? 0.3 : 0
  // The singer's last note ends at 7 + 1.4 + 0.5 = 8.9 beats, so 9.5 leaves room for its end. A
  // longer phrase needs a larger number here.
  const sound = await sing({ speaker, text, notes: late, tempo: previewTempo, beats: 9.5, vibrato })
  return [
    { name: 'phrase', sound: normalize(withoutConstant(sound)), root: 60, keys: [60, 60], isOneShot: true },
  ]
}

/** By their ids. */
export const sungInstruments: Readonly<Record<string, () => Promise<KeySample[]>>> = {
  'preview-singer': () => singPhrase(phrases['preview-singer']),
  'preview-rapper': () => singPhrase(phrases['preview-rapper']),
  'vocal-chops': singChops,
  'singer-ah': () => singVowel('ah', 'slt', [52, 56, 60, 64, 68, 72, 76]),
  'singer-ooh': () => singVowel('ooh', 'slt', [52, 56, 60, 64, 68, 72, 76]),
  'low-singer': () => singVowel('oh', 'rms', [40, 44, 48, 52, 56, 60]),
}
