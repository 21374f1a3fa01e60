import { mixOwned } from '../kernels/kernels.ts'

/** A gain for each side that moves in a straight line over each block. */
export class StereoGain {
  private readonly from = new Float64Array(2)
  private readonly to = new Float64Array(2)

  /** Called once before each block, with the gains at its end. */
  glideTo(left: number, right: number): void {
    const { from, to } = this
    from[0] = to[0] as number
    from[1] = to[1] as number
    to[0] = left
    to[1] = right
  }

  get silent(): boolean {
    const { from, to } = this
    return from[0] === 0 && to[0] === 0 && from[1] === 0 && to[1] === 0
  }

  /** Adds the sound to the output from index `at` on. */
  mix(
    left: Float32Array,
    right: Float32Array,
    outLeft: Float32Array,
    outRight: Float32Array,
    frames: number,
    at: number,
  ): void {
    mixSide(left, outLeft, frames, this.from, this.to, 0, at)
    mixSide(right, outRight, frames, this.from, this.to, 1, at)
  }
}

/** Reads its gains itself: handed over, they would leave waste behind with every track and block. */
function mixSide(
  samples: Float32Array,
  into: Float32Array,
  frames: number,
  gainsFrom: Float64Array,
  gainsTo: Float64Array,
  side: number,
  at: number,
): void {
  if (mixOwned(samples, into, frames, gainsFrom, gainsTo, side, at)) return
  const from = gainsFrom[side] as number
  const slope = ((gainsTo[side] as number) - from) / frames
  if (slope === 0) {
    for (let i = 0; i < frames; i++) into[at + i] = (into[at + i] as number) + (samples[i] as number) * from
    return
  }
  for (let i = 0; i < frames; i++)
    into[at + i] = (into[at + i] as number) + (samples[i] as number) * (from + slope * (i + 1))
}
