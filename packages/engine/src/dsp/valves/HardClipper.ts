const delay = 4
/** Samples before the latest one that a corner is found with. */
const past = 5

/**
 * Cuts off what exceeds the threshold. Where the cut begins and ends it rounds the corner as a limited range of
 * frequencies would, so that hardly anything folds back, and never beyond the threshold. After F. Esqueda, V. Välimäki
 * and S. Bilbao, "Rounding Corners with BLAMP", 2016.
 */
export class HardClipper {
  readonly latency = delay
  threshold = 1
  private former = Number.NaN
  private readonly left = new Side()
  private readonly right = new Side()

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { threshold } = this
    const former = Number.isNaN(this.former) ? threshold : this.former
    this.left.process(left, frames, former, threshold)
    this.right.process(right, frames, former, threshold)
    this.former = threshold
  }

  /** The next threshold holds at once. */
  reset(): void {
    this.former = Number.NaN
    this.left.reset()
    this.right.reset()
  }
}

class Side {
  private readonly input = new Float64Array(past + 128)
  private readonly output = new Float64Array(past + 128)

  process(samples: Float32Array, frames: number, from: number, to: number): void {
    const { input, output } = this
    const step = (to - from) / frames
    let limit = from
    for (let i = 0, j = past; i < frames; i++, j++) {
      limit += step
      const sample = samples[i] as number
      input[j] = sample
      output[j] = Math.max(-limit, Math.min(limit, sample))
      const before = input[j - 3] as number
      const after = input[j - 2] as number
      if (before > limit !== after > limit) this.round(j, limit, 1)
      if (before < -limit !== after < -limit) this.round(j, limit, -1)
      samples[i] = Math.max(-limit, Math.min(limit, output[j - delay] as number))
    }
    input.copyWithin(0, frames, frames + past)
    output.copyWithin(0, frames, frames + past)
  }

  reset(): void {
    this.input.fill(0)
    this.output.fill(0)
  }

  /** Rounds the corner between the fourth and the third last sample. `sign` is that of the limit. */
  private round(last: number, limit: number, sign: 1 | -1): void {
    const { input, output } = this
    const a = sign * (input[last - 5] as number) - limit
    const b = sign * (input[last - 4] as number) - limit
    const c = sign * (input[last - 3] as number) - limit
    const d = sign * (input[last - 2] as number) - limit
    const e = sign * (input[last - 1] as number) - limit
    const f = sign * (input[last] as number) - limit
    // The curve of the fifth degree through all six, from the third on.
    const first = a / 20 - b / 2 - c / 3 + d - e / 4 + f / 30
    const second = ((b + d) * 2) / 3 - (c * 5) / 4 - (a + e) / 24
    const third = (c * 5) / 12 - (d * 7) / 12 + (e * 7) / 24 - (a + b + f) / 24
    const fourth = c / 4 - (b + d) / 6 + (a + e) / 24
    const fifth = (f - a) / 120 + (b - e) / 24 + (d - c) / 12
    let place = c / (c - d)
    let rise = d - c
    // The third time only the slope is new.
    for (let i = 0; i < 3; i++) {
      const height =
        c + place * (first + place * (second + place * (third + place * (fourth + place * fifth))))
      rise = first + place * (2 * second + place * (3 * third + place * (4 * fourth + place * 5 * fifth)))
      if (i < 2) place = Math.max(0, Math.min(1, place - height / rise))
    }
    const slope = sign * Math.abs(rise)
    const t = 1 - place
    output[last - 4] = (output[last - 4] as number) - slope * tail(t)
    output[last - 3] = (output[last - 3] as number) - slope * middle(t)
    output[last - 2] = (output[last - 2] as number) - slope * middle(place)
    output[last - 1] = (output[last - 1] as number) - slope * tail(place)
  }
}

/** By how much a corner of slope 1 is rounded at the samples next to it and at those beyond. */
const middle = (t: number): number =>
  1 / 120 + t * (1 / 24 + t * (1 / 12 + t * (1 / 12 + t * (1 / 24 - t / 40))))
const tail = (t: number): number => (t * t * t * t * t) / 120
