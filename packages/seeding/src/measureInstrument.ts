import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { KeyMap } from '@quavella/qkeymap/KeyMap'
import { Pitch } from '@quavella/qpitch/Pitch'
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { readSeed } from '@quavella/service/catalogue/Seed'
import { loudnessOf } from '@quavella/service/sound/measuring'
import { playPattern } from '@quavella/service/sound/playPattern'
import { levelOf, loudestOf } from './hearing.ts'
import { instrumentFolder } from './keyMaps.ts'
import { textures } from './otherInstruments.ts'
import { recordedInstruments } from './recordedInstruments.ts'
import { frequencyOf, sharpnessOf } from './recordInstrument.ts'
import { cut, lowPass, toMono } from './shaping.ts'

interface Strike {
  readonly key: number
  readonly velocity: number
  /** Seconds. */
  readonly held: number
}

/** What ears would notice of an instrument, played as in the first preset that has it, without effects. */
export interface Findings {
  readonly id: string
  /** By how many cents the key that is furthest off is sharp. */
  readonly 'cents off': string
  /** The largest difference between two neighbouring keys, in LU. */
  readonly 'key to key': string
  /** The highest constant, in percent of full level. */
  readonly constant: number
  /** Decibels that a held note of the middle has lost after 4 and after 10 seconds. */
  readonly 'after 4 s': number
  readonly 'after 10 s': number
  /** LU between a soft and a hard stroke, and by how many a step between two on the way differs from those beside it. */
  readonly touch: number
  readonly leap: string
  /** Decibels by which overtones come forward in a hard stroke. */
  readonly opens: number
  /** Decibels of the sides against the middle. */
  readonly width: number
  /** LU that a single loudspeaker loses at the worst key. */
  readonly 'lost in mono': string
}

const strengths = Array.from({ length: 20 }, (_, i) => (i + 1) / 20)
const soft = 0.3

export async function measureInstrument(id: string): Promise<Findings> {
  const [lowest, highest] = await rangeOf(id)
  const middle = Math.round((lowest + highest) / 2)
  const scale = Array.from({ length: highest - lowest + 1 }, (_, i) => lowest + i)
  const notes = await strike(
    id,
    scale.map((key) => ({ key, velocity: 0.8, held: 1.2 })),
  )
  const touches = await strike(
    id,
    strengths.flatMap((velocity) => again({ key: middle, velocity, held: 0.6 })),
  )
  const [held] = await strike(id, [{ key: middle, velocity: 0.8, held: 12 }])
  const touched = meansOf(touches.map(loudestOf))
  const overtones = meansOf(touches.map((touch) => overtonesOf(touch, frequencyOf(middle))))
  const softest = strengths.indexOf(soft)
  const lost = notes.map((note) => loudnessOf(note) - loudnessOf(toMono(note)))
  const levelAt = (seconds: number) =>
    levelOf(toMono(cut(held as BufferAudioBlob, seconds - 0.25, seconds + 0.25)).channels[0] as Float32Array)
  const start = levelAt(0.4)
  const loudness = notes.map(levelAt(4) > start - lasting ? loudnessOf : loudestOf)
  const name = (index: number) => pitchAt(scale[index] as number)
  return {
    id,
    'cents off': worst(
      notes.map((note, i) => sharpnessOf(note, scale[i] as number, recordedInstruments[id] ?? textures[id])),
      name,
    ),
    'key to key': worst(steps(loudness), name),
    constant: rounded(100 * Math.max(...notes.map(constantOf)), 2),
    'after 4 s': rounded(levelAt(4) - start),
    'after 10 s': rounded(levelAt(10) - start),
    touch: rounded((touched.at(-1) as number) - (touched[softest] as number)),
    leap: worst(leaps(steps(touched.slice(softest))), (i) => `${strengths[i + softest + 2]}`),
    opens: rounded((overtones.at(-1) as number) - (overtones[softest] as number)),
    width: rounded(widthOf(notes)),
    'lost in mono': worst(lost, name),
  }
}

/** From its lowest to its highest recording; an octave around a single one. */
async function rangeOf(id: string): Promise<readonly [number, number]> {
  const keyMap = await readFile(join(instrumentFolder, id, 'keymap_l_single.json'), 'utf8')
  const roots = KeyMap.fromJson(JSON.parse(keyMap), 'l').samples.map(({ root }) => root?.midiPitch ?? 60)
  const [lowest, highest] = [Math.min(...roots), Math.max(...roots)]
  return lowest === highest ? [lowest - 6, lowest + 6] : [lowest, highest]
}

/** One after the other, each with all that rings on. */
export async function strike(id: string, strikes: readonly Strike[]): Promise<BufferAudioBlob[]> {
  const preset = readSeed().presets.find(({ sampledInstrumentId }) => sampledInstrumentId === id)
  if (!preset) throw new Error(`Nothing plays ${id}`)
  const { channelParams } = preset
  const starts = strikes.map((_, i) => strikes.slice(0, i).reduce((sum, { held }) => sum + held + pause, 0))
  const data = strikes.map(
    ({ key, velocity, held }, i) => `${starts[i]},${pitchAt(key)},${velocity.toFixed(3)},${held.toFixed(3)}`,
  )
  const played = await playPattern({
    tempo: 60,
    beats: 1,
    parts: [
      {
        preset: { ...preset, channelParams: { ...channelParams, fx: [] } },
        notes: { v: 3, data },
        semitones: 0,
        volume: 0,
      },
    ],
    instrumentFolder,
  })
  return strikes.map(({ held }, i) => cut(played, starts[i] as number, (starts[i] as number) + held))
}

/** No stroke is like the next, so that one tells little about a velocity. */
const strokesEach = 8

export const again = (stroke: Strike): Strike[] => Array.from({ length: strokesEach }, () => stroke)

/** Of what was heard of each stroke that was played again. */
export const meansOf = (values: readonly number[]): number[] =>
  Array.from(
    { length: values.length / strokesEach },
    (_, i) =>
      values.slice(i * strokesEach, (i + 1) * strokesEach).reduce((sum, value) => sum + value, 0) /
      strokesEach,
  )

const pause = 0.6
/** Decibels that a note may lose in a few seconds and count as one that lasts. */
const lasting = 6
const pitchAt = (key: number) => Pitch.fromMidi(key).toStringNoDash()
export const rounded = (value: number, digits = 1) => Number(value.toFixed(digits))
export const steps = (values: readonly number[]) =>
  values.slice(1).map((value, i) => value - (values[i] as number))

export function worst(values: readonly number[], name: (index: number) => string): string {
  const index = values.reduce(
    (worst, value, i) => (Math.abs(value) > Math.abs(values[worst] as number) ? i : worst),
    0,
  )
  return `${rounded(values[index] as number)} (${name(index)})`
}

export const constantOf = ({ channels }: BufferAudioBlob) =>
  Math.max(...channels.map((side) => Math.abs(side.reduce((sum, x) => sum + x, 0) / side.length)))

const leaps = (changes: readonly number[]) =>
  changes.slice(1, -1).map((change, i) => change - ((changes[i] as number) + (changes[i + 2] as number)) / 2)

/** Decibels of what lies above the fifth partial, against all of the sound. */
function overtonesOf(sound: BufferAudioBlob, frequency: number): number {
  const [side] = toMono(sound).channels as readonly [Float32Array]
  const withoutLow = (samples: Float32Array) => {
    const low = lowPass(samples, 5 * frequency, sound.sampleRate)
    return samples.map((sample, i) => sample - (low[i] as number))
  }
  return levelOf(withoutLow(withoutLow(withoutLow(withoutLow(side))))) - levelOf(side)
}

function widthOf(notes: readonly BufferAudioBlob[]): number {
  let [middle, sides] = [0, 1e-12]
  for (const { channels } of notes) {
    const [left, right] = channels as readonly [Float32Array, Float32Array]
    left.forEach((l, i) => {
      middle += (l + (right[i] as number)) ** 2
      sides += (l - (right[i] as number)) ** 2
    })
  }
  return 10 * Math.log10(sides / middle)
}
