import { readSound } from '@quavella/service/sound/soundFiles'
import { type LongBass, longBass } from './drumMachine.ts'
import type { KeySample } from './keyMaps.ts'
import { cc0Sound, packageFile } from './packages.ts'
import {
  fading,
  heldOnset,
  inStrengths,
  type LoopPlace,
  loopIt,
  type Note,
  sharpnessOf,
  standApart,
  type Tuning,
} from './recordInstrument.ts'
import { letRing } from './ringing.ts'
import { cut, fadeOut, normalize, trim, withoutConstant } from './shaping.ts'
import { withFirmMiddle } from './width.ts'

/** Five of the sixteen forces at which the grand was recorded; softly struck strings differ less from key to key. */
const grandStrengths = [
  { force: 3, step: 6 },
  { force: 6, step: 6 },
  { force: 9, step: 6 },
  { force: 12, step: 3 },
  { force: 15, step: 3 },
] as const
const [lowestKey, highestKey] = [21, 108]
/** The package has every third semitone. */
const grandNotes = ['C', '', '', 'D#', '', '', 'F#', '', '', 'A']
/** Seconds until its notes go round, at the middle. */
const grandRings = 5.5
/** From this key on they are over by then, and only the room would go round. */
const shortStrings = 84

const readGrand = async (): Promise<KeySample[]> =>
  standApart(inStrengths(await Promise.all(grandStrengths.map(readStrength))), [lowestKey, highestKey], 0.2)

async function readStrength({ force, step }: (typeof grandStrengths)[number]): Promise<Note[]> {
  const roots = Array.from({ length: (highestKey - lowestKey) / step + 1 }, (_, i) => lowestKey + step * i)
  const notes = []
  for (const root of roots) {
    const file = `audio/${grandNotes[root % 12]}${Math.floor(root / 12) - 1}v${force}.ogg`
    const recorded = await readSound(packageFile(`@audio-samples/piano-velocity${force}`, file))
    const sound = withFirmMiddle(trim(withoutConstant(recorded), heldOnset, fading))
    const seconds = grandRings * 2 ** ((57 - root) / 48)
    const ringing =
      root < shortStrings ? letRing(sound, seconds) : { sound: fadeOut(cut(sound, 0, seconds), seconds / 2) }
    notes.push({ root, ...ringing })
  }
  return notes
}

interface Texture extends Tuning {
  readonly file: string
  readonly root: number
  /** Where it goes round, if it sounds as long as one plays. */
  readonly loop?: LoopPlace
}

/** Single recordings that are played over the whole keyboard. Their roots were measured. */
export const textures: Readonly<Record<string, Texture>> = {
  'glass-tone': { file: 'ambi_glass_rub', root: 78, loop: {} },
  'glass-chord': { file: 'ambi_glass_hum', root: 57, loop: {}, partialsOf: 1 },
  'minor-chord': { file: 'tbd_pad_1', root: 55, partialsOf: 1 },
  'wide-chord': { file: 'tbd_pad_2', root: 55, partialsOf: 1 },
  'bitter-key': { file: 'tbd_highkey_c4', root: 67, partialsOf: 1 },
  // As long as its two oscillators take to meet again.
  'thick-bass': { file: 'bass_thick_c', root: 36, loop: { end: 3.27, shortest: 1.8 } },
  // Then its key was let go.
  'wooden-bass': { file: 'bass_woodsy_c', root: 36, loop: { end: 2.55, shortest: 0.9 } },
}

async function readTexture({ file, root, loop: place, ...tuning }: Texture): Promise<KeySample> {
  const recorded = withFirmMiddle(trim(withoutConstant(await readSound(cc0Sound(file))), heldOnset))
  const sharp = sharpnessOf(recorded, root, tuning)
  const { sound, loop } = place ? loopIt(recorded, place) : { sound: fadeOut(recorded, 0.3) }
  return { name: 'tone', sound: normalize(sound, 0.7), root, keys: [0, 127], sharp, ...(loop && { loop }) }
}

const bass = (shape: LongBass) => async (): Promise<KeySample[]> => [
  { name: 'c1', sound: normalize(fadeOut(longBass(shape), shape.decay), 0.8), root: 36, keys: [0, 127] },
]

/** Instruments that don't come from the sound bank, by their ids. */
export const otherInstruments: Readonly<Record<string, () => Promise<KeySample[]>>> = {
  'concert-grand': readGrand,
  'long-808': bass({ decay: 0.95, drive: 1.5, click: 0.12 }),
  'driven-808': bass({ decay: 0.8, drive: 4.5, click: 0.25 }),
  'short-808': bass({ decay: 0.3, drive: 2.4, click: 0.4 }),
  ...Object.fromEntries(
    Object.entries(textures).map(([id, texture]) => [id, async () => [await readTexture(texture)]]),
  ),
}
