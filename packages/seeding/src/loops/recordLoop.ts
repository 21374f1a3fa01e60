/*
 * Gathers loops and one-shots that exist as audio only, from sound files, sung voices and
 * generated transitions, into one list whose entries each know how to make their sound. Nothing is
 * rendered while the list is built: a name from it goes to recordLoop, which makes that one sound,
 * levels it, limits its peaks and stores it. The catalogue row goes back to the caller.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { type SeedLoop, type SeedPreset, seedFolder } from '@quavella/service/catalogue/Seed'
import { joinEnds } from '@quavella/service/sound/fitLoop'
import { limitPeaks } from '@quavella/service/sound/limitPeaks'
import { readSound } from '@quavella/service/sound/soundFiles'
import { cc0Sound } from '../packages.ts'
import { keepSound } from '../seedFiles.ts'
import { cut, fromSilence, scale, trim, withoutCancelling } from '../shaping.ts'
import { heardAlone } from '../width.ts'
import { gainOf, mostTamed } from './gainOf.ts'
import { recordedLoops, recordedOneShots } from './recordedLoops.ts'
import { loopVoices, recordVoices } from './recordVoices.ts'
import { type LoopFields, toRow } from './toRow.ts'
import { transitions } from './transitions.ts'
import { voiceLoops, voiceShots } from './voiceLoops.ts'

interface Recording extends Omit<LoopFields, 'beats'> {
  /** One-shots have as many as their length needs. */
  readonly beats?: number
  readonly isNew?: true
  record(presets: readonly SeedPreset[]): Promise<BufferAudioBlob>
}

/**
 * Tempo 0 marks a sound without a beat of its own; unless the caller adds beats, roomFor counts
 * them at 120 bpm.
 */
const oneShot = (name: string, tags: readonly string[], record: Recording['record']): Recording => ({
  name,
  tags,
  tempo: 0,
  key: '',
  record: async (presets) => fromSilence(trim(await record(presets))),
})

/** From the free collection. */
const readFree = async (file: string) => heardAlone(withoutCancelling(await readSound(cc0Sound(file))))

/** Loops and sounds that are there as audio only. */
const recordings: readonly Recording[] = [
  ...recordedLoops.map(([file, name, tempo, beats, tags, key = '']) => ({
    ...{ name, tempo, beats, tags, key },
    // Cut before the ends are joined, so that the join falls where the loop comes round: 16 beats
    // at 120 bpm leave 8 seconds.
    record: async () => joinEnds(cut(await readFree(file), 0, (beats * 60) / tempo)),
  })),
  ...voiceLoops.map((loop) => ({
    ...loop,
    record: (presets: readonly SeedPreset[]) => loopVoices(loop, presets),
  })),
  ...recordedOneShots.map(([file, name, tags = []]) =>
    oneShot(name, ['sfx', ...tags], async () => readFree(file)),
  ),
  ...transitions.map(([name, make]) => oneShot(name, ['sfx', 'edm'], async () => make())),
  ...voiceShots.map((shot) => ({
    ...oneShot(shot.name, shot.tags, (presets) => recordVoices(shot, presets)),
    id: shot.id,
    beats: shot.beats,
  })),
]

/**
 * Names have to differ, since recordLoop takes the first match and a second recording of that name
 * would be out of reach.
 */
export const recordingNames: readonly string[] = recordings.map(({ name }) => name)

/** Coded with hard edges, a recording overshoots by up to a decibel. */
const highest = 0.88

/** Beats at 120 bpm. */
const roomFor = ({ duration }: BufferAudioBlob) => Math.max(1, Math.round(duration * 2))

export async function recordLoop(name: string, presets: readonly SeedPreset[]): Promise<SeedLoop> {
  const recording = recordings.find((recording) => recording.name === name)
  if (!recording) throw new Error(`No recording ${name}`)
  const sound = await recording.record(presets)
  // The row waits for the sound, whose duration gives the missing beats: 1.3 seconds become 3, and
  // 0.1 seconds still 1.
  const row = toRow({ ...recording, beats: recording.beats ?? roomFor(sound) })
  const folder = join(seedFolder, 'loops')
  mkdirSync(folder, { recursive: true })
  // The gain is in decibels, so 6 about double the samples. Limiting has to follow, as a raised
  // sound can pass the highest peak.
  const levelled = scale(sound, 10 ** (gainOf(sound, row[9], mostTamed) / 20))
  await keepSound(join(folder, `${row[0]}.ogg`), limitPeaks(levelled, highest))
  return { row, ...(recording.isNew && { isNew: true }) }
}
