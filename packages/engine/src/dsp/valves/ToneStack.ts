/*
 * Sets the tone of a stereo block with a low shelf, a peak and a high shelf in series, each
 * working on what the one before left in the buffers. The frequencies stay as constructed, and
 * tuning changes only the gains.
 */
import { Band } from '../filters/Band.ts'

interface Frequencies {
  readonly bass: number
  readonly mid: number
  readonly treble: number
}

export const guitarTones: Frequencies = { bass: 180, mid: 600, treble: 2200 }
/**
 * All three lie lower than for guitar, the bass by an octave: 90 against 180.
 */
export const bassTones: Frequencies = { bass: 90, mid: 450, treble: 1800 }

/** Bass, middle and treble of an amplifier. */
export class ToneStack {
  private readonly frequencies: Frequencies
  private readonly low: Band
  private readonly middle: Band
  private readonly high: Band

  constructor(sampleRate: number, frequencies: Frequencies) {
    this.frequencies = frequencies
    this.low = new Band(sampleRate)
    this.middle = new Band(sampleRate)
    this.high = new Band(sampleRate)
  }

  /** In decibels. */
  tune(bass: number, mid: number, treble: number): void {
    // Each value reaches one band alone, unlike in `ToneCircuit`, where the controls share
    // coefficients.
    this.low.lowShelf(this.frequencies.bass, bass)
    this.middle.peak(this.frequencies.mid, 0.7, mid)
    this.high.highShelf(this.frequencies.treble, treble)
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    this.low.process(left, right, frames)
    this.middle.process(left, right, frames)
    this.high.process(left, right, frames)
  }

  reset(): void {
    for (const band of [this.low, this.middle, this.high]) band.reset()
  }
}
