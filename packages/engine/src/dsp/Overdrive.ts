import { bendFrom } from './Bend.ts'
import { curve } from './curves.ts'
import { GainStage } from './GainStage.ts'
import { Oversampler } from './Oversampler.ts'
import { freshStock } from './Stock.ts'

const limits = bendFrom(
  freshStock,
  curve('limits', (x) => x / Math.sqrt(1 + x * x)),
)

/** Presses one voice against its limits. */
export class Overdrive {
  readonly stage = new GainStage(limits)
  private readonly oversampler = new Oversampler()

  /** High notes need more room for their harmonics. Comes before a note. */
  set high(high: boolean) {
    this.oversampler.times = high ? 4 : 2
  }

  process(samples: Float32Array, frames: number): void {
    const { stage, oversampler } = this
    stage.process(oversampler.up(samples, frames), frames * oversampler.times, 0)
    stage.arrive()
    oversampler.down(samples, frames)
  }

  reset(): void {
    this.stage.reset()
    this.oversampler.reset()
  }
}
