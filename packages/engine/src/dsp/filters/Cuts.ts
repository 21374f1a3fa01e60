import { Band } from './Band.ts'
import { Bands } from './Bands.ts'

const lowest = 16
const highest = 19800

/** A low cut and a high cut, each off at the end of its range. */
export class Cuts {
  private readonly low: Band
  private readonly high: Band
  private readonly both: Bands

  constructor(sampleRate: number) {
    this.low = new Band(sampleRate)
    this.high = new Band(sampleRate)
    this.both = new Bands([this.low, this.high])
  }

  tune(lowCut: number, highCut = Number.POSITIVE_INFINITY): void {
    if (lowCut < lowest) this.low.off()
    else this.low.highpass(lowCut)
    if (highCut > highest) this.high.off()
    else this.high.lowpass(highCut)
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    this.both.process(left, right, frames)
  }

  reset(): void {
    this.both.reset()
  }
}
