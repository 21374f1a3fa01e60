import { Biquad } from '../filters/Biquad.ts'

/** A loudspeaker in its box, as a microphone close to it hears it. Frequencies are hertz. */
export interface Loudspeaker {
  /** Where the cone resonates, below which the sound falls, and how much. */
  readonly lowest: readonly [frequency: number, q: number]
  /** Where it no longer follows. */
  readonly highest: readonly (readonly [frequency: number, q: number])[]
  /** How it breaks into parts that move by themselves. */
  readonly modes: readonly (readonly [frequency: number, q: number, gain: number])[]
  /** What comes back from the edge of the box. */
  readonly echo: { readonly seconds: number; readonly gain: number }
}

/** Closed: firm bass, strong upper middle. */
export const stageSpeaker: Loudspeaker = {
  lowest: [95, 1.25],
  highest: [
    [5000, 0.6],
    [5000, 1.5],
    [6400, 0.75],
  ],
  modes: [
    [420, 0.8, -3.5],
    [1250, 2, 1.5],
    [2600, 2.2, 5],
    [3250, 7, -4],
    [4300, 9, -4],
    [5700, 8, -5],
  ],
  echo: { seconds: 0.00058, gain: -0.16 },
}
/** Open at the back: lighter and more brilliant. */
export const openSpeaker: Loudspeaker = {
  lowest: [90, 1],
  highest: [
    [5600, 0.6],
    [5600, 1.3],
    [7600, 0.75],
  ],
  modes: [
    [320, 0.9, -3],
    [1500, 2, 1],
    [2500, 1.8, 4],
    [2950, 7, -3.5],
    [4200, 6, -3],
    [6200, 7, -5],
  ],
  echo: { seconds: 0.00082, gain: -0.2 },
}
export const bassSpeaker: Loudspeaker = {
  lowest: [48, 0.9],
  highest: [
    [3600, 0.6],
    [4200, 1],
  ],
  modes: [
    [105, 0.9, 3.5],
    [380, 0.9, -3],
    [1500, 1.8, 2.5],
    [2250, 6, -3.5],
    [3000, 5, 3],
  ],
  echo: { seconds: 0.0009, gain: -0.12 },
}

/** What a loudspeaker leaves of a sound, and what it adds. */
export class Cabinet {
  private readonly filters: readonly Biquad[]
  private readonly echoFrames: number
  private readonly echoGain: number
  /** The latest frames, then the block at hand. */
  private readonly left: Float32Array
  private readonly right: Float32Array

  constructor(sampleRate: number, { lowest, highest, modes, echo }: Loudspeaker) {
    const filter = (shape: (filter: Biquad) => void) => {
      const made = new Biquad(sampleRate)
      shape(made)
      return made
    }
    this.filters = [
      filter((it) => it.highpass(...lowest)),
      ...highest.map((cut) => filter((it) => it.lowpass(...cut))),
      ...modes.map((mode) => filter((it) => it.peak(...mode))),
    ]
    this.echoFrames = Math.round(echo.seconds * sampleRate)
    this.echoGain = echo.gain
    this.left = new Float32Array(this.echoFrames + 128)
    this.right = new Float32Array(this.echoFrames + 128)
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    for (let i = 0; i < this.filters.length; i++) this.filters[i]?.process(left, right, frames)
    this.reflect(left, this.left, frames)
    this.reflect(right, this.right, frames)
  }

  reset(): void {
    for (const filter of this.filters) filter.reset()
    this.left.fill(0)
    this.right.fill(0)
  }

  private reflect(samples: Float32Array, past: Float32Array, frames: number): void {
    const { echoFrames, echoGain } = this
    for (let i = 0, j = echoFrames; i < frames; i++, j++) {
      const sample = samples[i] as number
      past[j] = sample
      samples[i] = sample + echoGain * (past[i] as number)
    }
    past.copyWithin(0, frames, frames + echoFrames)
  }
}
