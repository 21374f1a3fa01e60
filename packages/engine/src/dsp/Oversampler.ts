import { dropDenormals } from './dropDenormals.ts'

/**
 * Coefficients of a half-band filter made of two paths of two allpasses each, whose band edge is as sharp as
 * `transition`, a share of the higher sample rate, allows. An elliptic design in closed form.
 */
function halfBand(transition: number): readonly [a: number, b: number, c: number, d: number] {
  const edge = Math.tan(((1 - 2 * transition) * Math.PI) / 4) ** 2
  const root = (1 - edge * edge) ** 0.25
  const e = (0.5 * (1 - root)) / (1 + root)
  const q = e * (1 + e ** 4 * (2 + e ** 4 * (15 + 150 * e ** 4)))
  const coefficient = (section: number) => {
    const angle = (section * Math.PI) / 9
    let above = 0
    let below = 0.5
    for (let i = 0, sign = 1; i < 8; i++, sign = -sign) {
      above += sign * q ** (i * (i + 1)) * Math.sin((2 * i + 1) * angle)
      if (i > 0) below += sign * q ** (i * i) * Math.cos(2 * i * angle)
    }
    const w = ((above * q ** 0.25) / below) ** 2
    const x = Math.sqrt((1 - w * edge) * (1 - w / edge)) / (1 + w)
    return (1 - x) / (1 + x)
  }
  return [coefficient(1), coefficient(2), coefficient(3), coefficient(4)]
}

/** Two allpasses in a row for two channels, from one of every `fromStep` samples to one of every `toStep`. */
class Path {
  private readonly a: number
  private readonly b: number
  private readonly state = new Float64Array(6)

  constructor(a: number, b: number) {
    this.a = a
    this.b = b
  }

  /** What stands at the goal stays with the share `kept`. */
  process(
    [fromLeft, fromRight]: Pair,
    from: number,
    fromStep: number,
    [toLeft, toRight]: Pair,
    to: number,
    toStep: number,
    frames: number,
    kept: number,
  ): void {
    const { a, b, state } = this
    const share = 1 - kept
    let l = state[0] as number
    let l1 = state[1] as number
    let l2 = state[2] as number
    let r = state[3] as number
    let r1 = state[4] as number
    let r2 = state[5] as number
    for (let i = 0, j = from, k = to; i < frames; i++, j += fromStep, k += toStep) {
      const left = fromLeft[j] as number
      const right = fromRight[j] as number
      const left1 = a * (left - l1) + l
      const right1 = a * (right - r1) + r
      l2 = b * (left1 - l2) + l1
      r2 = b * (right1 - r2) + r1
      l = left
      r = right
      l1 = left1
      r1 = right1
      toLeft[k] = (toLeft[k] as number) * kept + l2 * share
      toRight[k] = (toRight[k] as number) * kept + r2 * share
    }
    state[0] = l
    state[1] = l1
    state[2] = l2
    state[3] = r
    state[4] = r1
    state[5] = r2
    dropDenormals(state)
  }

  reset(): void {
    this.state.fill(0)
  }
}

type Pair = readonly [left: Float32Array, right: Float32Array]

/** Doubles the sample rate of two channels and halves it again; both ways together are an allpass. */
class Doubler {
  private readonly paths: readonly [Path, Path, Path, Path]

  constructor(transition: number) {
    const [a, b, c, d] = halfBand(transition)
    this.paths = [new Path(a, c), new Path(b, d), new Path(a, c), new Path(b, d)]
  }

  double(from: Pair, to: Pair, frames: number): void {
    this.paths[0].process(from, 0, 1, to, 0, 2, frames, 0)
    this.paths[1].process(from, 0, 1, to, 1, 2, frames, 0)
  }

  halve(from: Pair, to: Pair, frames: number): void {
    this.paths[2].process(from, 1, 2, to, 0, 1, frames, 0)
    this.paths[3].process(from, 0, 2, to, 0, 1, frames, 0.5)
  }

  reset(): void {
    for (const path of this.paths) path.reset()
  }
}

/** How many times as fast the sound runs between `up` and `down`. */
export const oversampling = 4

/**
 * Gives a distortion room for its harmonics, which would fold back otherwise. Write the distorted sound into
 * `left` and `right` between `up` and `down`. Mix with the dry sound there too: the way up and down shifts phases.
 */
export class Oversampler {
  readonly left = new Float32Array(128 * oversampling)
  readonly right = new Float32Array(128 * oversampling)
  private readonly fast: Pair = [this.left, this.right]
  private readonly middle: Pair = [new Float32Array(256), new Float32Array(256)]
  private readonly slow: [Float32Array, Float32Array] = [this.left, this.right]
  private readonly outer = new Doubler(0.08)
  private readonly inner = new Doubler(0.27)

  up(left: Float32Array, right: Float32Array, frames: number): void {
    this.slow[0] = left
    this.slow[1] = right
    this.outer.double(this.slow, this.middle, frames)
    this.inner.double(this.middle, this.fast, 2 * frames)
  }

  down(left: Float32Array, right: Float32Array, frames: number): void {
    this.slow[0] = left
    this.slow[1] = right
    this.inner.halve(this.fast, this.middle, 2 * frames)
    this.outer.halve(this.middle, this.slow, frames)
  }

  reset(): void {
    this.outer.reset()
    this.inner.reset()
    for (const samples of [...this.middle, ...this.fast]) samples.fill(0)
  }
}
