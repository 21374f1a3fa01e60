/*
 * Runs a sound through one convolver, whose single entrance is opened at construction with the
 * spectra of a space and filled anew for each block.
 */
import type { Stock } from '../Stock.ts'
import { copy } from '../sound.ts'
import { Convolver, type Entrance } from './Convolver.ts'
import type { SpaceName } from './ImpulseResponse.ts'
import { impulseSpectrum } from './ImpulseSpectrum.ts'

/** The reverberation of a space. */
export class SpaceReverb {
  private readonly convolver = new Convolver()
  private readonly entrance: Entrance

  constructor(stock: Stock, sampleRate: number, name: SpaceName) {
    // Reverbs given the same table by the stock share these spectra, so nothing may write to them.
    this.entrance = this.convolver.open(stock, impulseSpectrum(stock, name, sampleRate))
  }

  /** Replaces the sound by its reverberation. */
  process(left: Float32Array, right: Float32Array, frames: number): void {
    // The input has to be copied out first, because the convolver gets the same two arrays for its
    // output.
    copy(left, this.entrance.left, frames)
    copy(right, this.entrance.right, frames)
    this.convolver.process(left, right, frames)
  }

  reset(): void {
    this.convolver.reset()
  }
}
