import { clear, mix } from '../dsp/sound.ts'
import { kernelSamples } from '../kernels/kernels.ts'
import { fade, rounded } from './fade.ts'

/** One track after the other sounds here, of all songs. */
const shared = [kernelSamples(), kernelSamples(), kernelSamples(), kernelSamples()] as const

/** Collects the sound of a track for one stretch. A region writes to `left` and `right`, then adds that. */
export class RegionSound {
  left = shared[0]
  right = shared[1]
  outLeft = shared[2]
  outRight = shared[3]
  private frames = 0
  private empty = true
  private gain = 1
  private slope = 0

  /** What the previous track left stays until `finish` or the first addition. */
  begin(frames: number): void {
    this.frames = frames
    this.empty = true
  }

  /** Afterwards anybody may add to `outLeft` and `outRight`. */
  finish(): void {
    if (this.empty) clear(this.outLeft, this.outRight, this.frames)
    this.empty = false
  }

  /** Until the next call, what is added follows a smooth line that has this gain at index 0. */
  fadeAdded(gain: number, slope: number): void {
    this.gain = gain
    this.slope = slope
  }

  add(at: number, count: number): void {
    if (this.slope !== 0)
      fade(this.left, this.right, 0, count, this.gain + this.slope * at, this.slope, rounded)
    if (this.empty && count === this.frames) {
      this.swap()
      this.empty = false
      return
    }
    this.finish()
    mix(this.left, this.outLeft, count, 1, 1, at)
    mix(this.right, this.outRight, count, 1, 1, at)
  }

  /** Most tracks play one region at a time: its sound needs no adding. */
  private swap(): void {
    const { left, right } = this
    this.left = this.outLeft
    this.right = this.outRight
    this.outLeft = left
    this.outRight = right
  }
}
