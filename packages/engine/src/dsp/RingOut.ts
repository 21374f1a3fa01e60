import { peak } from '../kernels/kernels.ts'

const inaudible = 1e-6
/** Seconds that the slowest gains take to come to rest. */
const shortestWait = 2

/** Notices when something has rung out. Then it may rest until sound comes in again. */
export class RingOut {
  isOver = false
  private readonly longestPause: number
  private quietFrames = 0

  /** `longestPause` is how many seconds it may be silent before it sounds again. */
  constructor(sampleRate: number, longestPause = 0) {
    this.longestPause = Math.max(shortestWait, longestPause) * sampleRate
  }

  /** Listens to what came out of a block; `fed` tells whether anything came in. */
  listen(left: Float32Array, right: Float32Array, frames: number, fed: boolean): void {
    this.quietFrames = fed || peak(left, right, frames) >= inaudible ? 0 : this.quietFrames + frames
    this.isOver = this.quietFrames >= this.longestPause
  }
}
