import { centsOff, loudnessOf } from '@quavella/service/sound/measuring'
import { readSound } from '@quavella/service/sound/soundFiles'
import { type LongBass, longBass } from './drumMachine.ts'
import { type KeySample, pitchName } from './keyMaps.ts'
import { cc0Sound, packageFile } from './packages.ts'
import { even, heldOnset, keysAround, loopIt } from './recordInstrument.ts'
import { cut, fadeOut, normalize, trim } from './shaping.ts'

/** Two of the sixteen forces at which the grand was recorded; softly struck strings differ less from key to key. */
const grandLayers = [
  { force: 5, step: 6, velocities: [0, 0.55] },
  { force: 13, step: 3, velocities: [0.55, 1] },
] as const
const [lowestKey, highestKey] = [21, 108]
/** The package has every third semitone. */
const grandNotes = ['C', '', '', 'D#', '', '', 'F#', '', '', 'A']

const readGrand = async (): Promise<KeySample[]> =>
  (await Promise.all(grandLayers.map(readGrandLayer))).reverse().flat()

async function readGrandLayer({
  force,
  step,
  velocities,
}: (typeof grandLayers)[number]): Promise<KeySample[]> {
  const roots = Array.from({ length: (highestKey - lowestKey) / step + 1 }, (_, i) => lowestKey + step * i)
  const notes = []
  for (const root of roots) {
    const file = `audio/${grandNotes[root % 12]}${Math.floor(root / 12) - 1}v${force}.ogg`
    const seconds = Math.min(11, 8.5 * 2 ** ((57 - root) / 30))
    const recorded = await readSound(packageFile(`@audio-samples/piano-velocity${force}`, file))
    const sound = cut(trim(recorded, heldOnset), 0, seconds)
    notes.push({
      root,
      sound: fadeOut(sound, seconds * 0.35),
      // A piano's highest and lowest strings are stretched on purpose.
      sharp: root < 36 || root > 90 ? 0 : centsOff(cut(sound, 0, 2.5), 440 * 2 ** ((root - 69) / 12)),
      loudness: loudnessOf(cut(sound, 0, 1)),
    })
  }
  return even(notes).map((note, index) => ({
    ...note,
    name: `${pitchName(note.root).toLowerCase()}-${force}`,
    keys: keysAround(roots, index),
    velocities,
  }))
}

/** Single recordings that are played over the whole keyboard. Their roots were measured. */
const textures = {
  'glass-tone': { file: 'ambi_glass_rub', root: 78, isHeld: true },
  'glass-chord': { file: 'ambi_glass_hum', root: 57, isHeld: true },
  'minor-chord': { file: 'tbd_pad_1', root: 55, isHeld: false },
  'wide-chord': { file: 'tbd_pad_2', root: 55, isHeld: false },
  'bitter-key': { file: 'tbd_highkey_c4', root: 67, isHeld: false },
  'thick-bass': { file: 'bass_thick_c', root: 36, isHeld: false },
  'wooden-bass': { file: 'bass_woodsy_c', root: 36, isHeld: false },
} as const

async function readTexture(file: string, root: number, isHeld: boolean): Promise<KeySample> {
  const recorded = trim(await readSound(cc0Sound(file)), heldOnset)
  const sharp = centsOff(recorded, 440 * 2 ** ((root - 69) / 12))
  const { sound, loop } = isHeld ? loopIt(cut(recorded, 0, 6)) : { sound: fadeOut(recorded, 0.3) }
  return { name: 'tone', sound: normalize(sound, 0.7), root, keys: [0, 127], sharp, ...(loop && { loop }) }
}

const bass = (shape: LongBass) => async (): Promise<KeySample[]> => [
  { name: 'c1', sound: normalize(longBass(shape), 0.8), root: 36, keys: [0, 127] },
]

/** Instruments that don't come from the sound bank, by their ids. */
export const otherInstruments: Readonly<Record<string, () => Promise<KeySample[]>>> = {
  'concert-grand': readGrand,
  'long-808': bass({ decay: 0.95, drive: 1.5, click: 0.12 }),
  'driven-808': bass({ decay: 0.8, drive: 4.5, click: 0.25 }),
  'short-808': bass({ decay: 0.3, drive: 2.4, click: 0.4 }),
  ...Object.fromEntries(
    Object.entries(textures).map(([id, { file, root, isHeld }]) => [
      id,
      async () => [await readTexture(file, root, isHeld)],
    ]),
  ),
}
