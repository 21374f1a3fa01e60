import { Oscillator } from './Oscillator.ts'
import { sine } from './waveforms.ts'

/** A slow sine around a centre. A new centre and depth take over within a block. */
export class Swing {
  centre = 0
  /** From the centre to either end. */
  depth = 0
  private readonly oscillator: Oscillator
  private readonly startPhase: number
  private formerCentre = Number.NaN
  private formerDepth = 0

  /** `phase` is where in its period the sine starts, from 0 to 1. */
  constructor(sampleRate: number, phase = 0) {
    this.oscillator = new Oscillator(sampleRate, sine)
    this.oscillator.phase = phase
    this.startPhase = phase
  }

  set rate(frequency: number) {
    this.oscillator.tune(frequency)
  }

  fill(values: Float32Array, frames: number): void {
    values.fill(0, 0, frames)
    this.addTo(values, frames)
  }

  addTo(values: Float32Array, frames: number): void {
    if (Number.isNaN(this.formerCentre)) {
      this.formerCentre = this.centre
      this.formerDepth = this.depth
    }
    let centre = this.formerCentre
    let depth = this.formerDepth
    const centreStep = (this.centre - centre) / frames
    const depthStep = (this.depth - depth) / frames
    this.formerCentre = this.centre
    this.formerDepth = this.depth
    for (let i = 0; i < frames; i++) {
      centre += centreStep
      depth += depthStep
      values[i] = (values[i] as number) + centre + depth * this.oscillator.next()
    }
  }

  reset(): void {
    this.oscillator.phase = this.startPhase
    this.formerCentre = Number.NaN
  }
}
