/*
 * Folds the sound to mono, splits it at a crossover and sends each band through a rotor of its
 * own, then sums the bands again in the caller's arrays. A rotor sways the delay and then the
 * level of each side, with the two sides half a turn apart, which makes stereo out of the mono
 * sound. Blocks may have 128 frames at most, the length of a rotor's `values`.
 */
import { Crossover } from './Crossover.ts'
import { MovingDelay } from './MovingDelay.ts'
import type { Stock } from './Stock.ts'
import { Swing } from './Swing.ts'
import { mix } from './sound.ts'

const splitFrequency = 800

/** A cabinet with a turning horn for the treble and a turning drum for the bass, heard from both sides. */
export class RotarySpeaker {
  private readonly crossover: Crossover
  private readonly horn: Rotor
  private readonly drum: Rotor

  constructor(stock: Stock, sampleRate: number) {
    this.crossover = new Crossover(sampleRate)
    this.crossover.tune(splitFrequency)
    this.horn = new Rotor(stock, sampleRate, 0.0006, 0.42)
    this.drum = new Rotor(stock, sampleRate, 0.0003, 0.3)
  }

  /** Turns per second, and the gain of either rotor. */
  tune(treble: number, bass: number, trebleGain = 1, bassGain = 1): void {
    this.horn.tune(treble, trebleGain)
    this.drum.tune(bass, bassGain)
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    // Taken before `split` fills them, so it has to go on writing to these same arrays.
    const { left: bassLeft, right: bassRight } = this.crossover
    // Both channels are read before either is written: 1 and 0 become 0.5 on both sides.
    for (let i = 0; i < frames; i++) left[i] = right[i] = ((left[i] as number) + (right[i] as number)) / 2
    this.crossover.split(left, right, frames)
    this.horn.process(left, right, frames)
    this.drum.process(bassLeft, bassRight, frames)
    mix(bassLeft, left, frames, 1, 1)
    mix(bassRight, right, frames, 1, 1)
  }

  reset(): void {
    for (const part of [this.crossover, this.horn, this.drum]) part.reset()
  }
}

/** What faces the listener is nearer, hence louder and earlier. */
class Rotor {
  private readonly distances: readonly [Swing, Swing]
  private readonly levels: readonly [Swing, Swing]
  private readonly swings: readonly Swing[]
  private readonly delays: readonly [MovingDelay, MovingDelay]
  /**
   * Holds the delays of a side first and its levels afterwards.
   */
  private readonly values = new Float32Array(128)
  private readonly depth: number

  constructor(stock: Stock, sampleRate: number, seconds: number, depth: number) {
    this.depth = depth
    // Centre and depth of the delay together: 1.5 + 1 times `seconds`. For 0.0006 seconds at 48000
    // Hz that is 43.2 + 28.8 = 72 frames.
    const longest = 2.5 * seconds * sampleRate
    this.distances = [new Swing(sampleRate, 0), new Swing(sampleRate, 0.5)]
    // Starts half a turn away from the distance of the same side, so that the level is high while
    // the delay is short.
    this.levels = [new Swing(sampleRate, 0.5), new Swing(sampleRate, 0)]
    this.swings = [...this.distances, ...this.levels]
    this.delays = [new MovingDelay(stock, longest), new MovingDelay(stock, longest)]
    for (const distance of this.distances) {
      distance.centre = seconds * 1.5 * sampleRate
      distance.depth = seconds * sampleRate
    }
  }

  tune(rate: number, gain: number): void {
    for (const swing of this.swings) swing.rate = rate
    for (const level of this.levels) {
      // The gain scales centre and depth alike, so the sway keeps its proportion. Depth 0.42 gives
      // a centre of 0.79 at gain 1, and 0.395 with a depth of 0.21 at gain 0.5.
      level.centre = gain * (1 - this.depth / 2)
      level.depth = gain * this.depth
    }
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    this.turn(left, frames, 0)
    this.turn(right, frames, 1)
  }

  reset(): void {
    for (const part of [...this.swings, ...this.delays]) part.reset()
  }

  private turn(samples: Float32Array, frames: number, side: 0 | 1): void {
    const { values } = this
    this.distances[side].fill(values, frames)
    this.delays[side].process(samples, values, frames)
    // Overwrites the delays, so it must wait until `process` above has used them.
    this.levels[side].fill(values, frames)
    for (let i = 0; i < frames; i++) samples[i] = (samples[i] as number) * (values[i] as number)
  }
}
