import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { closeLoop } from './closeLoop.ts'
import { isDrums } from './findOnsets.ts'
import { fitLoop } from './fitLoop.ts'
import { limitPeaks } from './limitPeaks.ts'
import { PassingSound } from './PassingSound.ts'
import { type Pattern, playPattern } from './playPattern.ts'
import { Stretcher } from './Stretcher.ts'
import { collect, fitsMemory, openSound, readSound, toBlocks, toMono, writeSound } from './soundFiles.ts'
import { spliceStrokes } from './spliceStrokes.ts'

/** Seconds of a recording that may be looked at as a whole. */
const longestInMemory = 180

let loading: Promise<Stretcher> | undefined
const getStretcher = () => (loading ??= Stretcher.load())

interface Recording {
  readonly source: string
  readonly beats: number
  /** 0 leaves the recording as long as it is. */
  readonly tempo: number
  readonly semitones: number
  readonly hasKey: boolean
}

interface Stretch {
  readonly source: string
  readonly timeRatio: number
  readonly frequencyRatio: number
  /** Seconds; a longer source fails. */
  readonly maxDuration: number
}

/** Rounded up: a loop that ends a part of a frame early leaves a hole in each round. */
const framesOf = (beats: number, tempo: number, sampleRate: number) =>
  Math.ceil((beats * 60 * sampleRate) / tempo)

/** Work that takes longer than an answer may wait. Each makes one sound. */
export const soundTasks = {
  async fitRecording({ source, beats, tempo, semitones, hasKey }: Recording) {
    const loop = await readSound(source)
    if (tempo === 0) {
      if (semitones === 0) return loop
      const stretching = { frames: loop.frames, timeRatio: 1, frequencyRatio: 2 ** (semitones / 12) }
      return (await getStretcher()).stretch(new PassingSound(toBlocks(loop)), stretching)
    }
    const frames = framesOf(beats, tempo, loop.sampleRate)
    return fitLoop(loop, { frames, semitones, hasKey }, await getStretcher())
  },

  async playLoop(pattern: Pattern): Promise<BufferAudioBlob> {
    const played = await playPattern(pattern)
    return limitPeaks(closeLoop(played, framesOf(pattern.beats, pattern.tempo, played.sampleRate)))
  },

  playOnce: async (pattern: Pattern): Promise<BufferAudioBlob> => limitPeaks(await playPattern(pattern)),

  async stretch({ source, timeRatio, frequencyRatio, maxDuration }: Stretch) {
    const sound = await openSound(source)
    const seconds = sound.frames / sound.sampleRate
    if (seconds > maxDuration) throw new Error(`The sound is longer than ${maxDuration} seconds.`)
    const stretching = { frames: Math.round(sound.frames * timeRatio), timeRatio, frequencyRatio }
    if (frequencyRatio !== 1 || seconds > longestInMemory || !fitsMemory(sound)) {
      return (await getStretcher()).stretch(new PassingSound(sound), stretching)
    }
    const whole = await collect(sound)
    if (isDrums(toMono(whole), whole.sampleRate)) return spliceStrokes(whole, stretching.frames)
    return (await getStretcher()).stretch(new PassingSound(toBlocks(whole)), stretching)
  },
}
export type SoundTasks = typeof soundTasks

/** Makes the sound that a task describes, as an Ogg file. */
export async function makeSound<Name extends keyof SoundTasks>(
  name: Name,
  task: Parameters<SoundTasks[Name]>[0],
  path: string,
): Promise<void> {
  const make = soundTasks[name] as (
    task: Parameters<SoundTasks[Name]>[0],
  ) => Promise<BufferAudioBlob | DecodedAudio>
  await writeSound(path, await make(task))
}
