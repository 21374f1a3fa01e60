import { Crossover } from '../filters/Crossover.ts'
import type { Stock } from '../Stock.ts'
import { Swing } from '../Swing.ts'
import { mix } from '../sound.ts'
import { MovingDelay } from './MovingDelay.ts'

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
    const { left: bassLeft, right: bassRight } = this.crossover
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

/** What faces the listener is nearer, hence louder and earlier: on one side in one half of a turn, then on the other. */
class Rotor {
  /** A sine for the left side; the right one hears its opposite. */
  private readonly turn: Swing
  private readonly delays: readonly [MovingDelay, MovingDelay]
  private readonly places = new Float32Array(128)
  private readonly distances = new Float32Array(128)
  /** In frames, on the way there and back. */
  private readonly radius: number
  private readonly depth: number
  private gain = 1
  private formerGain = Number.NaN

  constructor(stock: Stock, sampleRate: number, seconds: number, depth: number) {
    this.radius = seconds * sampleRate
    this.depth = depth
    this.turn = new Swing(sampleRate)
    this.turn.depth = 1
    this.delays = [new MovingDelay(stock, 2.5 * this.radius), new MovingDelay(stock, 2.5 * this.radius)]
  }

  tune(rate: number, gain: number): void {
    this.turn.rate = rate
    this.gain = gain
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const former = Number.isNaN(this.formerGain) ? this.gain : this.formerGain
    this.formerGain = this.gain
    this.turn.fill(this.places, frames)
    this.hear(this.delays[0], 1, left, frames, former)
    this.hear(this.delays[1], -1, right, frames, former)
  }

  reset(): void {
    for (const part of [this.turn, ...this.delays]) part.reset()
    this.formerGain = Number.NaN
  }

  private hear(
    delay: MovingDelay,
    side: 1 | -1,
    samples: Float32Array,
    frames: number,
    formerGain: number,
  ): void {
    const { places, distances, radius } = this
    const swing = side * radius
    for (let i = 0; i < frames; i++) distances[i] = 1.5 * radius + (places[i] as number) * swing
    delay.process(samples, distances, frames)
    const middle = 1 - this.depth / 2
    const loss = side * this.depth
    const step = (this.gain - formerGain) / frames
    let gain = formerGain
    for (let i = 0; i < frames; i++) {
      gain += step
      samples[i] = (samples[i] as number) * gain * (middle - (places[i] as number) * loss)
    }
  }
}
