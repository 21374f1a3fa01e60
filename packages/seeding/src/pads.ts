import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { SoundBank } from './SoundBank.ts'

interface PadTraits {
  /** MIDI keys that play it. */
  readonly keys: readonly [lowest: number, highest: number]
  /** Its highest peak, so that the drums of all kits stand in the same proportion. */
  readonly peak: number
  /** Where it stands for whoever sits behind the drums, from 0 at the left to 1 at the right. */
  readonly place: number
}

/** The pads of a drums track play all but the last four. */
export const pads = {
  kick: { keys: [35, 36], peak: 0.95, place: 0.5 },
  rim: { keys: [37, 37], peak: 0.5, place: 0.5 },
  snare: { keys: [38, 38], peak: 0.85, place: 0.5 },
  second: { keys: [40, 40], peak: 0.8, place: 0.5 },
  floorTom: { keys: [41, 41], peak: 0.8, place: 0.68 },
  closedHat: { keys: [42, 42], peak: 0.27, place: 0.36 },
  lowTom: { keys: [43, 43], peak: 0.8, place: 0.62 },
  pedalHat: { keys: [44, 44], peak: 0.22, place: 0.36 },
  middleTom: { keys: [45, 45], peak: 0.78, place: 0.54 },
  openHat: { keys: [46, 46], peak: 0.3, place: 0.36 },
  upperTom: { keys: [47, 47], peak: 0.76, place: 0.48 },
  highTom: { keys: [48, 48], peak: 0.74, place: 0.42 },
  crash: { keys: [49, 49], peak: 0.45, place: 0.3 },
  topTom: { keys: [50, 50], peak: 0.72, place: 0.37 },
  ride: { keys: [51, 51], peak: 0.3, place: 0.68 },
  china: { keys: [52, 52], peak: 0.42, place: 0.74 },
  bell: { keys: [53, 53], peak: 0.32, place: 0.68 },
  secondCrash: { keys: [57, 57], peak: 0.42, place: 0.71 },
  clap: { keys: [39, 39], peak: 0.6, place: 0.5 },
  tambourine: { keys: [54, 54], peak: 0.3, place: 0.62 },
  splash: { keys: [55, 55], peak: 0.4, place: 0.43 },
  cowbell: { keys: [56, 56], peak: 0.35, place: 0.4 },
} as const satisfies Record<string, PadTraits>

export type Pad = keyof typeof pads
export const padNames = Object.keys(pads) as Pad[]
export const keyOf = (pad: Pad): number => pads[pad].keys[1]

export interface Hit {
  /** The same drum from soft to hard. */
  readonly strokes: readonly BufferAudioBlob[]
  /** The key at which it sounds as it was recorded, if that isn't its own. */
  readonly root?: number
  /** LUFS of its hardest stroke, where its peak doesn't decide. */
  readonly loudness?: number
  /** Where it stands, if not in its usual place. */
  readonly place?: number
}

export type MakeHit = (bank: SoundBank, pad: Pad) => Hit | Promise<Hit>
export type Kit = Readonly<Record<Pad, MakeHit>>
