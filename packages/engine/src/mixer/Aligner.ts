const crossfadeFrames = 512

/** Delays a pair of channels by whole frames. A new delay takes over gradually, once it has something to give. */
export class Aligner {
  private delay = 0
  private before = 0
  private fading = 0
  private left = new Float32Array(0)
  private right = new Float32Array(0)
  private position = 0

  /** Not for the audio callback: a longer delay takes memory. */
  setDelay(frames: number): void {
    if (frames === this.delay) return
    this.before = this.delay
    this.delay = frames
    this.fading = crossfadeFrames
    if (frames < this.left.length) return
    this.fading += frames
    this.left = this.grow(this.left, frames + 1)
    this.right = this.grow(this.right, frames + 1)
    this.position = 0
  }

  /** Takes over the delay at once, before the first sound. */
  settle(): void {
    this.fading = 0
  }

  /** Whether the delay has taken over. */
  get still(): boolean {
    return this.fading === 0
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const size = this.left.length
    if (size === 0) return
    for (let i = 0; i < frames; i++) {
      this.left[this.position] = left[i] as number
      this.right[this.position] = right[i] as number
      const now = (this.position + size - this.delay) % size
      let l = this.left[now] as number
      let r = this.right[now] as number
      if (this.fading > 0) {
        const then = (this.position + size - this.before) % size
        const share = Math.min(1, this.fading-- / crossfadeFrames)
        l += ((this.left[then] as number) - l) * share
        r += ((this.right[then] as number) - r) * share
      }
      left[i] = l
      right[i] = r
      this.position = (this.position + 1) % size
    }
  }

  /** The same past, oldest first, behind silence. */
  private grow(ring: Float32Array, size: number): Float32Array<ArrayBuffer> {
    const longer = new Float32Array(size)
    for (let i = 0; i < ring.length; i++)
      longer[size - ring.length + i] = ring[(this.position + i) % ring.length] as number
    return longer
  }
}
