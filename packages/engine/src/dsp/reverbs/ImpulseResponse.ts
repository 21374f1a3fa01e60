import { Noise } from '../Noise.ts'
import { SpringTank } from './SpringTank.ts'

/** How a place or device answers a clap. Times are seconds. */
interface Space {
  /** Until the sound has sunk by 60 dB: below 250 Hz, up to 4 kHz, above. */
  readonly decay: readonly [low: number, middle: number, high: number]
  /** Levels of the same bands. */
  readonly colour: readonly [low: number, middle: number, high: number]
  /** Before the first reflection. */
  readonly distance: number
  /** Until single reflections have grown together. */
  readonly buildUp: number
  /** Echoes of coiled springs in place of a room's. */
  readonly springs?: true
}

/** In the order in which the reverb offers them. */
const spaces = {
  'Medium Room': { decay: [0.7, 0.6, 0.4], colour: [0.7, 1, 0.8], distance: 0.005, buildUp: 0.03 },
  Church: { decay: [3.2, 2.9, 1.4], colour: [0.8, 1, 0.55], distance: 0.018, buildUp: 0.09 },
  'Close Room': { decay: [0.35, 0.32, 0.26], colour: [0.6, 1, 0.9], distance: 0.003, buildUp: 0.014 },
  'Wide Room': { decay: [1, 0.9, 0.6], colour: [0.7, 1, 0.75], distance: 0.011, buildUp: 0.05 },
  Hallway: { decay: [1.5, 1.7, 0.9], colour: [0.5, 1, 0.7], distance: 0.008, buildUp: 0.07 },
  'Small Plate': { decay: [0.9, 1, 0.8], colour: [0.6, 1, 1], distance: 0.003, buildUp: 0.002 },
  'Medium Plate': { decay: [1.5, 1.5, 1.1], colour: [0.6, 1, 1], distance: 0.003, buildUp: 0.002 },
  'Big Plate': { decay: [2.6, 2.5, 1.6], colour: [0.6, 1, 0.95], distance: 0.003, buildUp: 0.002 },
  'Rich Plate': { decay: [3.4, 3, 1.9], colour: [0.9, 1, 1], distance: 0.003, buildUp: 0.004 },
  'Medium Spring': {
    decay: [1.6, 1.5, 0.8],
    colour: [0.4, 1, 0.4],
    distance: 0.003,
    buildUp: 0.002,
    springs: true,
  },
  'Big Spring': { decay: [3, 3, 1.5], colour: [0.5, 1, 0.4], distance: 0.003, buildUp: 0.002, springs: true },
} as const satisfies Record<string, Space>

export type SpaceName = keyof typeof spaces
export const spaceNames = Object.keys(spaces) as readonly SpaceName[]

/** The longer the way, the fewer high tones come through: the highest falls by an octave in this share of a decay. */
const octaveShare = 0.32
const brightest = 21000
const darkest = 1500
const fadeSeconds = 0.2
/** A convolver needs this many frames before the first reflection. */
const silentFrames = 128

/**
 * An artificial impulse response, made piece by piece: what a reverb needs of it first is there first. The same
 * for the same name and sample rate. A long tone of medium pitch keeps its level.
 */
export class ImpulseResponse {
  readonly frames: number
  private readonly rate: number
  private readonly space: Space
  private readonly left: Side
  private readonly right: Side
  private at = 0

  constructor(name: SpaceName, sampleRate: number) {
    const space: Space = spaces[name]
    this.rate = sampleRate
    this.space = space
    this.frames = Math.ceil((space.distance + Math.max(...space.decay)) * sampleRate)
    const seed = spaceNames.indexOf(name) * 2
    this.left = new Side(space, sampleRate, seed)
    this.right = new Side(space, sampleRate, seed + 1)
  }

  /** The next samples; silence behind the end. */
  render(left: Float32Array, right: Float32Array): void {
    const first = Math.max(silentFrames, Math.round(this.space.distance * this.rate))
    const fadeFrames = fadeSeconds * this.rate
    this.left.render(left, this.at, first)
    this.right.render(right, this.at, first)
    for (let i = 0; i < left.length; i++, this.at++) {
      const share = Math.min(1, Math.max(0, (this.frames - this.at) / fadeFrames))
      if (share === 1) continue
      left[i] = (left[i] as number) * share
      right[i] = (right[i] as number) * share
    }
  }
}

class Side {
  private readonly noise: Noise
  private readonly tank: SpringTank | undefined
  private readonly mixingFrames: number
  private readonly falls: Float64Array
  private readonly levels: Float64Array
  private readonly lowShare: number
  private readonly highShare: number
  private readonly octaveFrames: number
  private readonly rate: number
  private low = 0
  private middle = 0
  private almostMiddle = 0
  private readonly air = new Float64Array(4)
  private airShare = 1

  constructor({ decay, colour, buildUp, springs }: Space, rate: number, seed: number) {
    this.noise = new Noise(seed)
    this.tank = springs && new SpringTank(rate, decay[1], seed)
    this.mixingFrames = buildUp * rate
    const fall = (seconds: number) => 10 ** (-3 / (seconds * rate))
    this.falls = Float64Array.of(fall(decay[0]), fall(decay[1]), fall(decay[2]))
    // A tone gathers the energy of the whole decay.
    const level = springs ? 0.43 : Math.sqrt((6 * Math.LN10) / (decay[1] * rate))
    this.levels = Float64Array.from(colour, (share) => share * level)
    this.lowShare = 1 - Math.exp((-2 * Math.PI * 250) / rate)
    this.highShare = 1 - Math.exp((-2 * Math.PI * 4500) / rate)
    this.octaveFrames = octaveShare * decay[1] * rate
    this.rate = rate
  }

  render(samples: Float32Array, at: number, first: number): void {
    const { levels, falls, tank } = this
    for (let i = 0; i < samples.length; i++) {
      const time = at + i - first
      if (time < 0) {
        samples[i] = 0
        continue
      }
      if (time % 64 === 0) this.darken(time)
      const sample = this.throughAir(tank ? tank.next() : this.reflection(time))
      this.almostMiddle += (sample - this.almostMiddle) * this.highShare
      this.middle += (this.almostMiddle - this.middle) * this.highShare
      this.low += (this.middle - this.low) * this.lowShare
      const low = levels[0] as number
      const middle = levels[1] as number
      const high = levels[2] as number
      samples[i] = this.low * low + (this.middle - this.low) * middle + (sample - this.middle) * high
      if (tank) continue
      levels[0] = low * (falls[0] as number)
      levels[1] = middle * (falls[1] as number)
      levels[2] = high * (falls[2] as number)
    }
  }

  private darken(time: number): void {
    const frequency = Math.max(darkest, brightest * 2 ** (-time / this.octaveFrames))
    this.airShare = 1 - Math.exp((-2 * Math.PI * frequency) / this.rate)
  }

  private throughAir(sample: number): number {
    const { air, airShare } = this
    let through = sample
    for (let i = 0; i < air.length; i++) {
      through = (air[i] as number) + (through - (air[i] as number)) * airShare
      air[i] = through
    }
    return through
  }

  /** Few strong reflections at first, ever more and weaker ones, as the walls multiply them. */
  private reflection(time: number): number {
    const density = Math.min(1, ((time + 1) / this.mixingFrames) ** 2 + 0.002)
    const sample = this.noise.next()
    if (density === 1) return sample * Math.sqrt(3)
    return Math.abs(sample) < density ? Math.sign(sample) / Math.sqrt(density) : 0
  }
}
