import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { loudnessOf, peakOf } from '@quavella/service/sound/measuring'

/** LUFS of loops by their first tag that stands here, so that three loops of any kind make a mix. */
const loudness = {
  originals: -15,
  beats: -17,
  vocals: -19,
  bass: -20,
  drums: -21,
  sfx: -19,
  others: -21.5,
}
const highestPeak = 0.95

function goalFor(tags: readonly string[]): number {
  const kind = Object.keys(loudness).find((tag) => tags.includes(tag)) ?? 'others'
  return loudness[kind as keyof typeof loudness]
}

/** Decibels that a loop needs to be as loud as its kind, or as near to it as its peaks allow. */
export const gainOf = (sound: BufferAudioBlob, tags: readonly string[]): number =>
  Math.min(goalFor(tags) - loudnessOf(sound), 20 * Math.log10(highestPeak / peakOf(sound)))
