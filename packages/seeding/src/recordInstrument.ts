import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { limitPeaks } from '@quavella/service/sound/limitPeaks'
import { centsOff, loudnessOf, peakOf } from '@quavella/service/sound/measuring'
import { holdNote } from './expression.ts'
import { centsSharp, loudestOf } from './hearing.ts'
import { type KeySample, pitchName } from './keyMaps.ts'
import type { RecordedInstrument } from './recordedInstruments.ts'
import { letRing, risen, wakeString } from './ringing.ts'
import { SoundBank } from './SoundBank.ts'
import {
  blendLoop,
  cut,
  findLoop,
  lessNasal,
  normalize,
  thinOut,
  trim,
  withAir,
  withoutConstant,
} from './shaping.ts'
import { strikeWith } from './touch.ts'
import { spreadOut, withFirmMiddle } from './width.ts'

const peak = 0.7
const heldVelocity = 100
const struckVelocity = 112
/** How hard an instrument that was recorded at one strength is struck. */
const forces = [0.15, 0.45, 0.75, 1]
const widestGap = 8
/** Share of the highest peak at which a note begins: whoever strikes a key wants to hear it at once. */
const struckOnset = 0.06
export const heldOnset = 0.03
/** What dies away is heard until it has so small a share. */
export const fading = 0.0002
const heldSeconds = 9

export const frequencyOf = (key: number) => 440 * 2 ** ((key - 69) / 12)

export type Tuning = Pick<RecordedInstrument, 'partialsOf'>

/** By how many cents a note is sharp of its key. */
export const sharpnessOf = (sound: BufferAudioBlob, key: number, { partialsOf }: Tuning = {}): number =>
  partialsOf ? centsOff(sound, partialsOf * frequencyOf(key)) : centsSharp(sound, frequencyOf(key))

export async function recordInstrument(instrument: RecordedInstrument): Promise<KeySample[]> {
  const { program, keys, step = 4, bank: name, places } = instrument
  const bank = await SoundBank.open(name)
  const roots = spread(bank.rootsOf(program), keys, step)
  const byRoot = roots.map((root) => recordNote(bank, instrument, root))
  const strengths = byRoot[0]?.map((_, strength) => byRoot.map((notes) => notes[strength] as Note)) ?? []
  const samples = inStrengths(strengths, instrument)
  return places === undefined ? samples : standApart(samples, keys, places)
}

/** With the lowest and the highest key so far apart, 1 for from left to right. */
export const standApart = (
  samples: readonly KeySample[],
  [lowest, highest]: readonly [number, number],
  places: number,
): KeySample[] =>
  samples.map((sample) => ({
    ...sample,
    pan: 0.5 + places * ((sample.root - lowest) / (highest - lowest) - 0.5),
  }))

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

export type Note = Pick<KeySample, 'root' | 'sound' | 'loop'>

/** One key at all strengths, from soft to hard. */
function recordNote(bank: SoundBank, instrument: RecordedInstrument, root: number): Note[] {
  const {
    program,
    rings,
    lingers = 0,
    strengths = [rings ? struckVelocity : heldVelocity],
    touch,
    isFrozen,
    air,
    nasal,
  } = instrument
  const frequency = frequencyOf(root)
  const seconds = rings ? rings + 0.6 : heldSeconds
  const strokes = strengths.map((velocity) => {
    const raw = bank.record({ program, key: root, velocity, held: seconds + 1, seconds })
    const ringing = thinOut(withoutConstant(risen(raw, 0, lingers)))
    const open = nasal === undefined ? ringing : lessNasal(ringing, nasal)
    const full = air === undefined ? open : withAir(open, air)
    const sound = isFrozen ? wakeString(full, frequency) : full
    return withFirmMiddle(trim(sound, rings ? struckOnset : heldOnset, fading))
  })
  const [only] = strokes as [BufferAudioBlob]
  const struck = touch
    ? forces.map((force) => withoutConstant(strikeWith(force, only, frequency, touch)))
    : strokes
  return struck.map((stroke) => ({ root, ...finish(stroke, frequency, instrument) }))
}

function finish(
  stroke: BufferAudioBlob,
  frequency: number,
  { rings, tamed, expression, room }: RecordedInstrument,
) {
  const { sound, loop } = rings
    ? letRing(tamed ? limitPeaks(stroke, peakOf(stroke) * 10 ** (-tamed / 20)) : stroke, rings)
    : expression
      ? holdNote(stroke, frequency, expression)
      : loopIt(stroke)
  return { sound: room === undefined ? sound : spreadOut(sound, room), ...(loop && { loop }) }
}

/** In seconds. */
export interface LoopPlace {
  readonly end?: number
  readonly shortest?: number
}

/** Goes round for as long as somebody holds the key. */
export function loopIt(
  sound: BufferAudioBlob,
  { end = Math.min(5, sound.duration - 0.1), shortest = 2.4 }: LoopPlace = {},
): Pick<KeySample, 'sound' | 'loop'> {
  const loop = blendLoop(findLoop(sound, 1, end, shortest))
  return { sound: cut(sound, 0, loop.end + 0.05), loop }
}

/**
 * The keys of an instrument at one strength or more, from soft to hard, all in tune and equally loud: how much softer a
 * soft stroke is, the player decides.
 */
export function inStrengths(strengths: readonly (readonly Note[])[], tuning?: Tuning): KeySample[] {
  const border = (strength: number) => Number(((strength / strengths.length) ** 0.75).toFixed(2))
  const samples = strengths.flatMap((notes, strength) =>
    notes.map((note, index) => ({
      ...note,
      name: pitchName(note.root).toLowerCase() + (strength < strengths.length - 1 ? `-${strength + 1}` : ''),
      keys: keysAround(
        notes.map(({ root }) => root),
        index,
      ),
      velocities: [border(strength), border(strength + 1)] as const,
      sharp: sharpnessOf(cut(note.sound, 0, 2.5), note.root, tuning),
    })),
  )
  // Hard ones are played most.
  return even(samples).reverse()
}

/** Each key goes to the nearest recording, and those at the ends take what is left. */
function keysAround(roots: readonly number[], index: number): [number, number] {
  const [before, root, after] = [roots[index - 1], roots[index] as number, roots[index + 1]]
  return [
    before === undefined ? 0 : Math.floor((before + root) / 2) + 1,
    after === undefined ? 127 : Math.floor((root + after) / 2),
  ]
}

/** What lasts is as loud as it is on the whole, what dies away as in its loudest moment. */
const loudnessOfNote = ({ sound, loop }: KeySample): number =>
  loop && !loop.diesIn ? loudnessOf(cut(sound, 0, 1.4)) : loudestOf(sound)

/** Full files whose volumes rise or fall evenly along the keyboard. */
export function even<Sample extends KeySample>(samples: readonly Sample[]): Sample[] {
  const notes = samples.map((sample) => ({ sample, root: sample.root, loudness: loudnessOfNote(sample) }))
  const centre = mean(notes.map(({ root }) => root))
  const level = mean(notes.map(({ loudness }) => loudness))
  const spreadOut = mean(notes.map(({ root }) => (root - centre) ** 2)) || 1
  const slope = mean(notes.map(({ root, loudness }) => (root - centre) * (loudness - level))) / spreadOut
  // A steep slope is the bank's, not the instrument's.
  const gentle = Math.min(Math.max(slope, -0.05), 0.05)
  const firstSeconds = mean(samples.map(({ sound }) => loudnessOf(cut(sound, 0, 1))))
  return notes.map(({ sample, root, loudness }) => {
    const gain = 20 * Math.log10(peak / peakOf(sample.sound))
    return {
      ...sample,
      sound: normalize(sample.sound, peak),
      volume: levelOfAll + level - firstSeconds + gentle * (root - centre) - (loudness + gain),
    }
  })
}

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length

/** LUFS of the first second of a note at full velocity, before the preset's own gain. */
const levelOfAll = -20
