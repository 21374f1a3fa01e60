import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Pitch } from '@quavella/qpitch/Pitch'
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { seedFolder } from '@quavella/service/catalogue/Seed'
import { keepOnly, keepSound } from './seedFiles.ts'

export interface SampleLoop {
  readonly start: number
  readonly end: number
  readonly crossfade: number
  /** What is blended is unlike, so that its power adds up instead of its waves. */
  readonly isUnlike?: boolean
  /** Seconds from its first start until it has died away; without it, it goes round for ever. */
  readonly diesIn?: number
}

/** A recording with the keys and velocities that play it. */
export interface KeySample {
  readonly name: string
  readonly sound: BufferAudioBlob
  /** MIDI pitches. */
  readonly root: number
  readonly keys: readonly [lowest: number, highest: number]
  /** Above the first, up to the second; from 0 to 1. */
  readonly velocities?: readonly [above: number, upTo: number]
  /** Decibels. */
  readonly volume?: number
  /** 0 left, 1 right. */
  readonly pan?: number
  /** By how many cents the recording is sharp. */
  readonly sharp?: number
  readonly loop?: SampleLoop
  readonly isOneShot?: boolean
  /** One note of it ends the others. */
  readonly group?: string
}

export const pitchName = (midi: number): string =>
  Pitch.fromMidi(midi).getNaturalOrFlatTwin().toStringNoDash()

export const instrumentFolder = join(seedFolder, 'instruments')

const rounded = (value: number, digits: number) => `${Number(value.toFixed(digits))}`

/** Writes an instrument: its key map and an Ogg file for each sample. */
export async function writeInstrument(
  id: string,
  samples: readonly KeySample[],
  parent = instrumentFolder,
): Promise<void> {
  const folder = join(parent, id)
  mkdirSync(folder, { recursive: true })
  for (const { name, sound } of samples) await keepSound(join(folder, `${name}.ogg`), sound)
  keepOnly(folder, ['keymap_l_single.json', ...samples.map(({ name }) => `${name}.ogg`)])
  const keymap = {
    version: 'qv1',
    samples: samples.map(({ name, root, volume = 0, pan, sharp = 0, loop, isOneShot }) => ({
      name,
      file: `${name}.ogg`,
      root: pitchName(root),
      volume: rounded(volume, 2),
      ...(pan !== undefined && { pan: rounded(pan, 2) }),
      detune: rounded(2 ** (-sharp / 1200), 6),
      ...(isOneShot && { oneshot: 'true' }),
      ...(loop && {
        loop: `${rounded(loop.start, 6)}-${rounded(loop.end, 6)}`,
        crossfade: rounded(loop.crossfade, 3),
        crossfadetype: loop.isUnlike ? 'power' : 'linear',
        ...(loop.diesIn && { fadeoutduration: rounded(loop.diesIn, 2) }),
      }),
    })),
    zones: samples.map(({ name, keys: [lowest, highest], velocities: [above, upTo] = [0, 1], group }) => ({
      key: `${pitchName(lowest)}-${pitchName(highest)}`,
      sample: name,
      velocity: `${above}-${upTo}`,
      ...(group && { group }),
    })),
  }
  writeFileSync(join(folder, 'keymap_l_single.json'), `${JSON.stringify(keymap)}\n`)
}
