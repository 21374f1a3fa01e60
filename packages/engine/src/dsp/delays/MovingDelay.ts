import type { Stock } from '../Stock.ts'
import { copy } from '../sound.ts'
import { DelayLine, reach } from './DelayLine.ts'

/** Delays one channel by a time that may change with every sample, which bends its pitch. */
export class MovingDelay {
  private readonly line: DelayLine
  private readonly delayed = new Float32Array(128)

  constructor(stock: Stock, maxFrames: number) {
    this.line = new DelayLine(stock, maxFrames)
  }

  /**
   * `delays` holds the frames for each sample, at least 4. `feedback`, between -1 and 1, sends the delayed sound round
   * again; with it there are at least 6.
   */
  process(samples: Float32Array, delays: Float32Array, frames: number, feedback = 0): void {
    if (feedback === 0) {
      this.line.write(samples, 0, frames)
      this.line.read(samples, delays, 0, frames, frames)
    } else this.goRound(samples, delays, frames, feedback)
  }

  reset(): void {
    this.line.reset()
  }

  private goRound(samples: Float32Array, delays: Float32Array, frames: number, feedback: number): void {
    const { line, delayed } = this
    let nearest = frames + reach
    for (let i = 0; i < frames; i++) if ((delays[i] as number) < nearest) nearest = delays[i] as number
    // What comes round has to be written before it is read: so many frames at once.
    const step = Math.floor(nearest) - reach
    for (let from = 0; from < frames; from += step) {
      const to = Math.min(frames, from + step)
      line.read(delayed, delays, from, to)
      for (let i = from; i < to; i++) samples[i] = (samples[i] as number) + (delayed[i] as number) * feedback
      line.write(samples, from, to)
    }
    copy(delayed, samples, frames)
  }
}
