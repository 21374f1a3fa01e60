import type { Shape } from './Shaper.ts'

/** A shape whose new values take over within a block. */
export class GlidingShape implements Shape {
  drive = 1
  bias = 0
  bent = 1
  plain = 0
  private readonly latest = { drive: Number.NaN, bias: 0, bent: 0, plain: 0 }

  /** The next values hold at once. */
  reset(): void {
    this.latest.drive = Number.NaN
  }

  /** From where the next block goes to the present values. */
  protected get former(): Shape {
    if (Number.isNaN(this.latest.drive)) this.arrive()
    return this.latest
  }

  /** To be called after each block. */
  protected arrive(): void {
    const { latest } = this
    latest.drive = this.drive
    latest.bias = this.bias
    latest.bent = this.bent
    latest.plain = this.plain
  }
}
