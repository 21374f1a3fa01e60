/** Mixes two channels into two others. New shares take over within a block. */
export class StereoMatrix {
  /**
   * In the order of the arguments of `set`; at first each channel passes unchanged.
   */
  private readonly shares = Float64Array.of(1, 0, 0, 1)
  private readonly former = new Float64Array(4)
  private fresh = true

  set(leftInLeft: number, rightInLeft: number, leftInRight: number, rightInRight: number): void {
    this.shares[0] = leftInLeft
    this.shares[1] = rightInLeft
    this.shares[2] = leftInRight
    this.shares[3] = rightInRight
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { shares, former } = this
    // The first block after construction or a reset starts at its target, so all steps are 0 and
    // nothing glides.
    if (this.fresh) former.set(shares)
    this.fresh = false
    let a = former[0] as number
    let b = former[1] as number
    let c = former[2] as number
    let d = former[3] as number
    // From 0 to 1 in 128 frames adds 1/128 a frame. Steps are added before use, so the last frame
    // has the full new share.
    const aStep = ((shares[0] as number) - a) / frames
    const bStep = ((shares[1] as number) - b) / frames
    const cStep = ((shares[2] as number) - c) / frames
    const dStep = ((shares[3] as number) - d) / frames
    for (let i = 0; i < frames; i++) {
      a += aStep
      b += bStep
      c += cStep
      d += dStep
      // Both are read before either is overwritten, since the result goes into the same arrays.
      const l = left[i] as number
      const r = right[i] as number
      left[i] = l * a + r * b
      right[i] = l * c + r * d
    }
    // Drops the rounding errors the steps have gathered.
    former.set(shares)
  }

  /** The next shares hold at once. */
  reset(): void {
    this.fresh = true
  }
}
