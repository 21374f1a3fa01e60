import type { Bend } from './Bend.ts'
import { type Shape, Shaper } from './Shaper.ts'

/** A curve for two channels. A new drive, bias or gain takes over within a block. */
export class GainStage implements Shape {
  drive = 1
  bias = 0
  bent = 1
  plain = 0
  private readonly former = { drive: Number.NaN, bias: 0, bent: 0, plain: 0 }
  private readonly shapers: readonly [left: Shaper, right: Shaper]

  /** Without a curve, the sound only comes as late as with one. */
  constructor(bend?: Bend) {
    this.shapers = [new Shaper(bend), new Shaper(bend)]
  }

  /** `side` is 0 for the left channel. */
  process(samples: Float64Array, frames: number, side: 0 | 1): void {
    if (Number.isNaN(this.former.drive)) this.arrive()
    this.shapers[side].process(samples, frames, this.former, this)
  }

  /** Comes when both channels are done. */
  arrive(): void {
    const { former } = this
    former.drive = this.drive
    former.bias = this.bias
    former.bent = this.bent
    former.plain = this.plain
  }

  /** The right channel, left alone so far, goes on as the left one would. */
  part(): void {
    this.shapers[1].follow(this.shapers[0])
  }

  /** The next values hold at once. */
  reset(): void {
    this.former.drive = Number.NaN
    for (const shaper of this.shapers) shaper.reset()
  }
}
