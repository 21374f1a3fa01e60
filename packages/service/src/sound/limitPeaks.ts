import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'

/** Players in pages cut off what is louder than 1, and coded audio overshoots. */
export const loudest = 0.95

/** Seconds in which the level goes down before a peak, and comes back behind it. */
const lookAhead = 0.0015
const recovery = 0.06

/**
 * A sound whose peaks stay below a level. Only the moments around them get softer, and both sides alike, so that a hard
 * hit keeps its place. It may go round: what is turned down at its end is so at its beginning.
 */
export function limitPeaks(sound: BufferAudioBlob, highest = loudest): BufferAudioBlob {
  const { channels, sampleRate, frames } = sound
  const peaks = Float32Array.from({ length: frames }, (_, frame) => peakAt(channels, frame))
  if (peaks.every((peak) => peak <= highest)) return sound
  const ahead = Math.min(frames, Math.max(1, Math.round(lookAhead * sampleRate)))
  const gains = smooth(recover(gainsBefore(peaks, highest, ahead), recovery * sampleRate), ahead)
  return new BufferAudioBlob(
    channels.map((samples) => samples.map((sample, i) => sample * (gains[i] as number))),
    sampleRate,
  )
}

/** How far a loudspeaker swings at a frame, and between it and those beside it. */
function peakAt(channels: readonly Float32Array[], frame: number): number {
  let peak = 0
  for (const samples of channels) {
    const at = (place: number) => samples[(place + samples.length) % samples.length] as number
    const between = (left: number) => (9 * (at(left) + at(left + 1)) - at(left - 1) - at(left + 2)) / 16
    peak = Math.max(peak, Math.abs(at(frame)), Math.abs(between(frame - 1)), Math.abs(between(frame)))
  }
  return peak
}

/** The gain that each peak needs, held for so many frames before it. */
function gainsBefore(peaks: Float32Array, highest: number, ahead: number): Float32Array {
  const gains = new Float32Array(peaks.length).fill(1)
  for (const [frame, peak] of peaks.entries()) {
    if (peak <= highest) continue
    for (let before = 0; before < ahead; before++) {
      const at = (frame - before + peaks.length) % peaks.length
      gains[at] = Math.min(gains[at] as number, highest / peak)
    }
  }
  return gains
}

/** Twice round, so that the beginning knows of the end. */
function recover(gains: Float32Array, frames: number): Float32Array {
  const follow = 1 - Math.exp(-1 / frames)
  let gain = 1
  for (let round = 0; round < 2; round++)
    for (const [frame, needed] of gains.entries()) {
      gain = Math.min(needed, gain + (1 - gain) * follow)
      gains[frame] = gain
    }
  return gains
}

/** The mean of so many frames up to each. */
function smooth(gains: Float32Array, frames: number): Float32Array {
  let sum = gains.subarray(gains.length - frames).reduce((sum, gain) => sum + gain, 0)
  return gains.map((gain, frame) => {
    sum += gain - (gains[(frame - frames + gains.length) % gains.length] as number)
    return sum / frames
  })
}
