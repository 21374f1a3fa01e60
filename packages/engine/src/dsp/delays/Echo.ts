import type { Stock } from '../Stock.ts'
import { DelayLine } from './DelayLine.ts'

const crossfadeSeconds = 0.05

/** Echoes of one channel. A new time takes over in a crossfade, so that their pitch stays. */
export class Echo {
  private readonly line: DelayLine
  private readonly crossfadeFrames: number
  private wanted = 0
  private current = 0
  private former = 0
  private fading = 0

  constructor(stock: Stock, sampleRate: number, maxSeconds: number) {
    this.line = new DelayLine(stock, maxSeconds * sampleRate)
    this.crossfadeFrames = crossfadeSeconds * sampleRate
  }

  /** At least a block. */
  set delay(frames: number) {
    this.wanted = Math.min(Math.max(128, Math.round(frames)), this.line.maxFrames)
  }

  /** Fills the block with what comes back in its time. */
  read(block: Float32Array, frames: number): void {
    const { line, crossfadeFrames } = this
    block.fill(0, 0, frames)
    if (this.current === 0) this.current = this.wanted
    else if (this.fading === 0 && this.wanted !== this.current) {
      this.former = this.current
      this.current = this.wanted
      this.fading = crossfadeFrames
    }
    const from = this.fading / crossfadeFrames
    this.fading = Math.max(0, this.fading - frames)
    const to = this.fading / crossfadeFrames
    line.addTo(block, this.current, frames, 1 - from, 1 - to)
    if (from > 0) line.addTo(block, this.former, frames, from, to)
  }

  write(block: Float32Array, frames: number): void {
    this.line.write(block, 0, frames)
  }

  /** The next time holds at once. */
  reset(): void {
    this.line.reset()
    this.current = 0
    this.fading = 0
  }
}
