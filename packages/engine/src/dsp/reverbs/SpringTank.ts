import { Noise } from '../Noise.ts'

/** Highest frequency that runs along the coils. */
const topFrequency = 4300
const bends = 80
const bend = 0.62

/**
 * The answer of a reverb spring to a click. It travels to and fro, and each time its high frequencies fall
 * further behind the low ones, until only a chirping wash is left.
 */
export class SpringTank {
  private readonly springs: readonly Spring[]

  constructor(sampleRate: number, decaySeconds: number, seed: number) {
    const noise = new Noise(seed)
    this.springs = [0.033, 0.0415].map(
      (seconds) => new Spring(sampleRate, seconds * (1 + noise.next() * 0.04), decaySeconds),
    )
  }

  next(): number {
    let sum = 0
    for (let i = 0; i < this.springs.length; i++) sum += (this.springs[i] as Spring).next()
    return sum
  }
}

class Spring {
  private readonly stretch: number
  private readonly past: Float64Array
  private readonly line: Float64Array
  private readonly returned: number
  private readonly share: number
  private place = 0
  private linePlace = 0
  private smoothed = 0
  private smoother = 0
  private click = 1

  constructor(sampleRate: number, seconds: number, decaySeconds: number) {
    this.stretch = Math.max(1, Math.round(sampleRate / (2 * topFrequency)))
    this.past = new Float64Array((bends + 1) * this.stretch)
    // The bends delay low frequencies too.
    const bending = (bends * this.stretch * (1 - bend)) / (1 + bend)
    this.line = new Float64Array(Math.max(1, Math.round(seconds * sampleRate - bending)))
    this.returned = -(10 ** ((-3 * seconds) / decaySeconds))
    this.share = 1 - Math.exp((-2 * Math.PI * topFrequency) / sampleRate)
  }

  next(): number {
    const { past, stretch, line } = this
    let sample = this.click + (line[this.linePlace] as number) * this.returned
    this.click = 0
    // Each allpass needs its input and output of `stretch` samples ago; one's output is the next one's input.
    let at = this.place
    let before = past[at] as number
    past[at] = sample
    for (let i = 0; i < bends; i++) {
      at += stretch
      const former = past[at] as number
      sample = bend * (sample - former) + before
      before = former
      past[at] = sample
    }
    this.place = (this.place + 1) % stretch
    this.smoothed += (sample - this.smoothed) * this.share
    this.smoother += (this.smoothed - this.smoother) * this.share
    line[this.linePlace] = this.smoother
    this.linePlace = (this.linePlace + 1) % line.length
    return this.smoother
  }
}
