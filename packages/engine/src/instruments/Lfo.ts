import { Noise } from '../dsp/Noise.ts'

/** The value, from -1 to 1, at a place of the period, from 0 to 1. `random` is new in each period. */
export type LfoShape = (place: number, random: number) => number

export const slowSine: LfoShape = (place) => Math.sin(2 * Math.PI * place)
export const slowTriangle: LfoShape = (place) => 1 - 4 * Math.abs(((place + 0.25) % 1) - 0.5)
export const slowSquare: LfoShape = (place) => (place < 0.5 ? 1 : -1)
export const slowSaw: LfoShape = (place) => 1 - 2 * place
/** Falls ever more slowly, the more so the higher the power. */
export const pluck =
  (power: number): LfoShape =>
  (place) =>
    2 * (1 - place) ** power - 1
export const inverse =
  (shape: LfoShape): LfoShape =>
  (place, random) =>
    -shape(place, random)
export const sampleAndHold: LfoShape = (_, random) => random
/** Noise from which only what lies around the rate is left. */
export const slowNoise: LfoShape = (place, random) => random * Math.sin(2 * Math.PI * place)

/** Seconds that a sudden jump takes, so that it doesn't click. */
const jumpSeconds = 0.001

/** A slow wave that moves other things, value by value. */
export class Lfo {
  /** Periods a second. */
  rate = 1
  shape: LfoShape = slowTriangle
  value = 0
  private readonly seconds: number
  private readonly noise: Noise
  private periods = 0
  private random = 0
  private fresh = true

  /** `seconds` lie between two values. */
  constructor(seconds: number, seed: number) {
    this.seconds = seconds
    this.noise = new Noise(seed)
    this.random = this.noise.next()
  }

  restart(): void {
    this.periods = 0
    this.fresh = true
  }

  /** Goes on to the next value. */
  advance(): void {
    this.moveTo(this.periods + this.rate * this.seconds)
  }

  /** Takes the value after so many periods, for a wave that follows something else. */
  moveTo(periods: number): void {
    const begun = Math.floor(periods)
    if (begun !== Math.floor(this.periods)) this.random = this.noise.next()
    this.periods = periods
    const goal = this.shape(periods - begun, this.random)
    const share = this.fresh ? 1 : Math.min(1, this.seconds * Math.max(1 / jumpSeconds, 20 * this.rate))
    this.fresh = false
    this.value += (goal - this.value) * share
  }
}
