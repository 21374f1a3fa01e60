import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Stretcher, StretchInput } from './Stretcher.ts'
import { collect } from './soundFiles.ts'
import { spliceStrokes } from './spliceStrokes.ts'

/** Seconds by which a recording may miss its musical length. */
const tolerance = 0.01
/** Seconds in which the end of a loop comes to where its beginning is. */
const fade = 0.003
const longFade = 0.02

interface Fitting {
  readonly frames: number
  readonly semitones: number
  /** Drums keep their attacks; whatever has a key keeps its tones. */
  readonly hasKey: boolean
}

/** A recorded loop in another length and key. It goes round without a click. */
export async function fitLoop(
  loop: BufferAudioBlob,
  fitting: Fitting,
  stretcher: Stretcher,
): Promise<BufferAudioBlob> {
  const { frames, semitones, hasKey } = fitting
  const isLongEnough = Math.abs(frames - loop.frames) <= tolerance * loop.sampleRate
  if (semitones === 0 && isLongEnough) return joinEnds(cut(loop, frames))
  return hasKey ? stretchLoop(loop, fitting, stretcher) : spliceStrokes(loop, frames)
}

function cut({ channels, sampleRate }: BufferAudioBlob, frames: number): BufferAudioBlob {
  const result = BufferAudioBlob.create(frames, channels.length, sampleRate)
  for (const [index, samples] of channels.entries()) result.channels[index]?.set(samples.subarray(0, frames))
  return result
}

/** Bends the end until it meets the beginning. */
export function joinEnds(loop: BufferAudioBlob): BufferAudioBlob {
  const length = Math.min(Math.round(fade * loop.sampleRate), loop.frames)
  for (const samples of loop.channels) {
    const step = (samples[0] as number) - (samples.at(-1) as number)
    const end = samples.subarray(samples.length - length)
    for (let frame = 0; frame < length; frame++) {
      end[frame] = (end[frame] as number) + (step * (1 - Math.cos((Math.PI * (frame + 1)) / length))) / 2
    }
  }
  return loop
}

async function stretchLoop(
  { channels, numberOfChannels, sampleRate, frames: length }: BufferAudioBlob,
  { frames, semitones }: Fitting,
  stretcher: Stretcher,
): Promise<BufferAudioBlob> {
  const overlap = Math.min(Math.round(longFade * sampleRate), frames)
  const endless: StretchInput = {
    sampleRate,
    numberOfChannels,
    read(channel, start, target) {
      const samples = channels[channel] as Float32Array
      for (let frame = 0; frame < target.length; frame++) {
        target[frame] = samples[(((start + frame) % length) + length) % length] as number
      }
    },
  }
  const stretched = await collect(
    stretcher.stretch(endless, {
      frames: frames + overlap,
      timeRatio: frames / length,
      frequencyRatio: 2 ** (semitones / 12),
    }),
  )
  // The second round begins as the first one ends, so its beginning goes over into that of the first.
  for (const samples of stretched.channels) {
    for (let frame = 0; frame < overlap; frame++) {
      const share = (frame + 0.5) / overlap
      samples[frame] = (samples[frame] as number) * share + (samples[frames + frame] as number) * (1 - share)
    }
  }
  return cut(stretched, frames)
}
