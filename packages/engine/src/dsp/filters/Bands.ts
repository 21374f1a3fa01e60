import { filter, mostFilters } from '../../kernels/kernels.ts'
import type { Band } from './Band.ts'

/** Bands one behind the other. While they keep their shapes, they take half the time together. */
export class Bands {
  private readonly bands: readonly Band[]

  constructor(bands: readonly Band[]) {
    this.bands = bands
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { bands } = this
    const count = this.countSteady()
    if (count < 2 || count > mostFilters) {
      for (let i = 0; i < bands.length; i++) bands[i]?.process(left, right, frames)
      return
    }
    for (let i = 0, place = 0; place < count; i++) if (!bands[i]?.isOff) bands[i]?.filter.lend(place++)
    filter(left, right, frames, count)
    for (let i = 0, place = 0; place < count; i++) if (!bands[i]?.isOff) bands[i]?.filter.takeBack(place++)
  }

  reset(): void {
    for (let i = 0; i < this.bands.length; i++) this.bands[i]?.reset()
  }

  /** None when a band changes: it can do that only by itself, and the others have to keep their places. */
  private countSteady(): number {
    let count = 0
    for (let i = 0; i < this.bands.length; i++) {
      const band = this.bands[i] as Band
      if (band.isOff) continue
      if (!band.isSteady) return 0
      count++
    }
    return count
  }
}
