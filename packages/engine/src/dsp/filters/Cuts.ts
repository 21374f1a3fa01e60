import { Band } from './Band.ts'

const lowest = 16
const highest = 19800

/** A low cut and a high cut, each off at the end of its range. */
export class Cuts {
  private readonly low: Band
  private readonly high: Band

  constructor(sampleRate: number) {
    this.low = new Band(sampleRate)
    this.high = new Band(sampleRate)
  }

  tune(lowCut: number, highCut = Number.POSITIVE_INFINITY): void {
    if (lowCut < lowest) this.low.off()
    else this.low.highpass(lowCut)
    if (highCut > highest) this.high.off()
    else this.high.lowpass(highCut)
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    this.low.process(left, right, frames)
    this.high.process(left, right, frames)
  }

  reset(): void {
    this.low.reset()
    this.high.reset()
  }
}
