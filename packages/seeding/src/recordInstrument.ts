import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { centsOff, loudnessOf, peakOf } from '@quavella/service/sound/measuring'
import { type KeySample, pitchName } from './keyMaps.ts'
import type { RecordedInstrument } from './recordedInstruments.ts'
import { SoundBank } from './SoundBank.ts'
import { cut, fadeOut, findLoop, normalize, thinOut, trim } from './shaping.ts'

const peak = 0.7
const heldVelocity = 100
const struckVelocity = 112
/** Above this velocity the harder layer sounds. */
const hard = 0.72
const widestGap = 8
/** Share of the highest peak at which a note begins: whoever strikes a key wants to hear it at once. */
const struckOnset = 0.06
export const heldOnset = 0.03

const frequencyOf = (key: number) => 440 * 2 ** ((key - 69) / 12)

export async function recordInstrument(instrument: RecordedInstrument): Promise<KeySample[]> {
  const bank = await SoundBank.open()
  const { program, keys, step = 4, layers = [instrument.rings ? struckVelocity : heldVelocity] } = instrument
  const roots = spread(bank.rootsOf(program), keys, step)
  return layers.flatMap((velocity, layer) => {
    const notes = roots.map((root) => recordNote(bank, instrument, root, velocity))
    return even(notes).map((note, index) => ({
      ...note,
      name: pitchName(note.root).toLowerCase() + (layer < layers.length - 1 ? '-soft' : ''),
      keys: keysAround(roots, index),
      velocities: layers.length === 1 ? [0, 1] : layer === 0 ? [0, hard] : [hard, 1],
    }))
  })
}

/** Recorded keys at least `step` apart, with others between those that are too far from each other. */
function spread(
  roots: readonly number[],
  [lowest, highest]: readonly [number, number],
  step: number,
): number[] {
  const chosen: number[] = []
  for (const root of [...roots, highest].filter((root) => root >= lowest && root <= highest)) {
    let last = chosen.at(-1) ?? lowest - step
    while (root - last > widestGap) {
      last += Math.min(step, Math.ceil((root - last) / 2))
      chosen.push(last)
    }
    if (root - last >= step) chosen.push(root)
  }
  return chosen
}

/** Each key goes to the nearest recording, and those at the ends take what is left. */
export function keysAround(roots: readonly number[], index: number): [number, number] {
  const [before, root, after] = [roots[index - 1], roots[index] as number, roots[index + 1]]
  return [
    before === undefined ? 0 : Math.floor((before + root) / 2) + 1,
    after === undefined ? 127 : Math.floor((root + after) / 2),
  ]
}

type Note = Pick<KeySample, 'root' | 'sound' | 'sharp' | 'loop'> & { readonly loudness: number }

function recordNote(
  bank: SoundBank,
  { program, rings, keys }: RecordedInstrument,
  root: number,
  velocity: number,
): Note {
  const middle = (keys[0] + keys[1]) / 2
  const seconds = rings ? Math.min(rings * 2 ** ((middle - root) / 24), 1.7 * rings) : 4.4
  const raw = bank.record({ program, key: root, velocity, held: seconds + 1, seconds })
  const sound = thinOut(trim(raw, rings ? struckOnset : heldOnset))
  const note = {
    root,
    sharp: centsOff(cut(sound, 0, 2.5), frequencyOf(root)),
    loudness: loudnessOf(cut(sound, 0, 1)),
  }
  return rings ? { ...note, sound: fadeOut(sound, seconds * 0.3) } : { ...note, ...loopIt(sound) }
}

/** What sounds the same each time needs no more than a moment to go round; other sounds get a slow blend. */
export function loopIt(sound: BufferAudioBlob): Pick<KeySample, 'sound' | 'loop'> {
  const short = findLoop(sound, 0.5, 1.9, 0.3)
  const isSame = short.likeness > 0.985
  const { start, end } = isSame ? short : findLoop(sound, 0.9, 4, 1.6)
  return { sound: cut(sound, 0, end + 0.05), loop: { start, end, crossfade: isSame ? 0.01 : 0.45 } }
}

/** Full files whose volumes rise or fall evenly along the keyboard. */
export function even(notes: readonly Note[]): (Omit<Note, 'loudness'> & Pick<KeySample, 'volume'>)[] {
  const heard = notes.filter(({ loudness }) => Number.isFinite(loudness))
  const centre = heard.reduce((sum, { root }) => sum + root, 0) / heard.length
  const level = heard.reduce((sum, { loudness }) => sum + loudness, 0) / heard.length
  const spreadOut = heard.reduce((sum, { root }) => sum + (root - centre) ** 2, 0) || 1
  const slope =
    heard.reduce((sum, { root, loudness }) => sum + (root - centre) * (loudness - level), 0) / spreadOut
  // A steep slope is the bank's, not the instrument's.
  const gentle = Math.min(Math.max(slope, -0.05), 0.05)
  return notes.map(({ loudness, sound, ...note }) => {
    const gain = 20 * Math.log10(peak / peakOf(sound))
    return {
      ...note,
      sound: normalize(sound, peak),
      volume: levelOfAll + gentle * (note.root - centre) - (loudness + gain),
    }
  })
}

/** LUFS of a single note at full velocity, before the preset's own gain. */
const levelOfAll = -20
