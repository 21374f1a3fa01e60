/*
 * Distorts one channel block by block: the sound is raised to a higher rate, bent there along one
 * curve shared by all instances, and brought back down.
 */
import { Oversampler } from '../filters/Oversampler.ts'
import { freshStock } from '../Stock.ts'
import { bendFrom } from './Bend.ts'
import { curve } from './curves.ts'
import { GlidingShape } from './GlidingShape.ts'
import { Shaper } from './Shaper.ts'

/**
 * Slope 1 at zero keeps soft sound as it is; 1 gives about 0.71, and louder samples only near 1.
 */
const limits = bendFrom(
  freshStock,
  curve('limits', (x) => x / Math.sqrt(1 + x * x)),
)

/** Presses one voice against its limits. */
export class Overdrive extends GlidingShape {
  private readonly oversampler = new Oversampler()
  private readonly shaper = new Shaper(limits)

  /** High notes need more room for their harmonics. Comes before a note. */
  set high(high: boolean) {
    this.oversampler.times = high ? 4 : 2
  }

  process(samples: Float32Array, frames: number): void {
    const { oversampler, shaper, former } = this
    // Shaper's buffers hold 512 samples, so at four times a block may have 128 frames at most.
    shaper.process(oversampler.up(samples, frames), frames * oversampler.times, former, this)
    oversampler.down(samples, frames)
    this.arrive()
  }

  override reset(): void {
    super.reset()
    this.oversampler.reset()
    this.shaper.reset()
  }
}
