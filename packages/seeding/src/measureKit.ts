import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { loudnessOf } from '@quavella/service/sound/measuring'
import { again, constantOf, meansOf, rounded, steps, strike, worst } from './measureInstrument.ts'
import { keyOf, type Pad, padNames } from './pads.ts'
import { toMono } from './shaping.ts'

/** What ears would notice of a drum kit, played as in the first preset that has it, without effects. */
export interface KitFindings {
  readonly id: string
  /** LU between a soft and a hard stroke of the snare. */
  readonly touch: number
  /** The largest leap in loudness between two velocities of a pad, 0.05 apart, in LU. */
  readonly leap: string
  /** The same stroke again and again: how alike two in a row are, 1 for the same. */
  readonly 'kicks alike': number
  readonly 'snares alike': number
  readonly 'hats alike': number
  /** By how many decibels the pads stand out furthest to the left and to the right. */
  readonly left: string
  readonly right: string
  /** LU that a single loudspeaker loses at the worst pad. */
  readonly 'lost in mono': string
  /** The highest constant, in percent of full level. */
  readonly constant: string
}

const velocities = Array.from({ length: 15 }, (_, i) => 0.3 + i * 0.05)
const held = 0.4

export async function measureKit(id: string): Promise<KitFindings> {
  const played = new Map<Pad, readonly BufferAudioBlob[]>()
  for (const pad of padNames)
    played.set(
      pad,
      await strike(
        id,
        velocities.flatMap((velocity) => again(strokeOf(pad, velocity))),
      ),
    )
  // LUFS at each velocity.
  const touched = padNames.map((pad) => meansOf((played.get(pad) ?? []).map(loudnessOf)))
  const hardest = padNames.map((pad) => played.get(pad)?.at(-1) as BufferAudioBlob)
  const leaps = touched.map((touch) => steps(touch).reduce(larger))
  const sides = hardest.map(sideOf)
  const name = (index: number) => padNames[index] as Pad
  const snare = touched[padNames.indexOf('snare')] as readonly number[]
  return {
    id,
    touch: rounded((snare.at(-1) as number) - (snare[0] as number)),
    leap: worst(leaps, name),
    'kicks alike': await alikeness(id, 'kick'),
    'snares alike': await alikeness(id, 'snare'),
    'hats alike': await alikeness(id, 'closedHat'),
    left: worst(
      sides.map((side) => Math.max(0, side)),
      name,
    ),
    right: worst(
      sides.map((side) => Math.max(0, -side)),
      name,
    ),
    'lost in mono': worst(
      hardest.map((stroke) => loudnessOf(stroke) - loudnessOf(toMono(stroke))),
      name,
    ),
    constant: worst(
      hardest.map((stroke) => 100 * constantOf(stroke)),
      name,
    ),
  }
}

const strokeOf = (pad: Pad, velocity: number) => ({ key: keyOf(pad), velocity, held })

const larger = (a: number, b: number) => (Math.abs(b) > Math.abs(a) ? b : a)

/** The mean correlation of neighbours among strokes of one velocity. */
async function alikeness(id: string, pad: Pad): Promise<number> {
  const strokes = await strike(
    id,
    Array.from({ length: 17 }, () => strokeOf(pad, 0.75)),
  )
  const likenesses = strokes.slice(1).map((stroke, i) => compare(stroke, strokes[i] as BufferAudioBlob))
  return rounded(likenesses.reduce((sum, likeness) => sum + likeness, 0) / likenesses.length, 2)
}

function compare(a: BufferAudioBlob, b: BufferAudioBlob): number {
  const [[x], [y]] = [toMono(a).channels, toMono(b).channels] as [[Float32Array], [Float32Array]]
  const product = (p: Float32Array, q: Float32Array) => p.reduce((sum, s, i) => sum + s * (q[i] as number), 0)
  return product(x, y) / Math.sqrt(product(x, x) * product(y, y) + 1e-12)
}

/** Decibels by which the left side is louder. */
function sideOf({ channels }: BufferAudioBlob): number {
  const [left, right] = channels.map((side) => side.reduce((sum, x) => sum + x * x, 1e-12))
  return 10 * Math.log10((left as number) / (right as number))
}
