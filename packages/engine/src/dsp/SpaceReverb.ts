import { Convolver } from './Convolver.ts'
import type { SpaceName } from './ImpulseResponse.ts'
import { impulseSpectrum } from './ImpulseSpectrum.ts'
import type { Stock } from './Stock.ts'

/** How much of each channel is heard from the other side too. */
const crossed = 0.2

/** The reverberation of a space. */
export class SpaceReverb {
  private readonly convolver: Convolver

  constructor(stock: Stock, sampleRate: number, space: SpaceName) {
    this.convolver = new Convolver(stock, impulseSpectrum(stock, space, sampleRate))
  }

  /** Replaces the sound by its reverberation. */
  process(left: Float32Array, right: Float32Array, frames: number): void {
    for (let i = 0; i < frames; i++) {
      const l = left[i] as number
      const r = right[i] as number
      left[i] = l + (r - l) * crossed
      right[i] = r + (l - r) * crossed
    }
    this.convolver.process(left, right, frames)
  }

  reset(): void {
    this.convolver.reset()
  }
}
