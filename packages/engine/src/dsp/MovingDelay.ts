import { DelayLine } from './DelayLine.ts'
import type { Stock } from './Stock.ts'

/** Delays one channel by a time that may change with every sample, which bends its pitch. */
export class MovingDelay {
  private readonly line: DelayLine
  private readonly sampleRate: number
  private readonly longest: number

  constructor(stock: Stock, sampleRate: number, maxSeconds: number) {
    this.sampleRate = sampleRate
    this.longest = maxSeconds * sampleRate
    this.line = new DelayLine(stock, this.longest)
  }

  /** `seconds` holds a time for each sample. `feedback`, between -1 and 1, sends the delayed sound round again. */
  process(samples: Float32Array, seconds: Float32Array, frames: number, feedback = 0): void {
    const { line, sampleRate, longest } = this
    for (let i = 0; i < frames; i++) {
      // What was written last is one sample old; the curve needs another one.
      const delay = Math.min(longest, Math.max(2, (seconds[i] as number) * sampleRate)) - 1
      const delayed = line.read(delay)
      line.write((samples[i] as number) + delayed * feedback)
      samples[i] = delayed
    }
  }

  reset(): void {
    this.line.reset()
  }
}
