import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { loudest } from '@quavella/service/sound/limitPeaks'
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

function goalFor(tags: readonly string[]): number {
  const kind = Object.keys(loudness).find((tag) => tags.includes(tag)) ?? 'others'
  return loudness[kind as keyof typeof loudness]
}

/** Decibels by which single hits may be turned down, so that all of it is as loud as its kind. */
export const mostTamed = 4

/**
 * Decibels that a loop needs to be as loud as its kind, or as near to it as its peaks allow, which may be turned down by
 * `tamed` decibels.
 */
export const gainOf = (sound: BufferAudioBlob, tags: readonly string[], tamed: number): number =>
  Math.min(goalFor(tags) - loudnessOf(sound), 20 * Math.log10(loudest / peakOf(sound)) + tamed)
