import { type Bend, bendSample, middleStep, stepsPerUnit } from './Bend.ts'

/** How a curve is used. */
export interface Shape {
  /** Gain before the curve. */
  readonly drive: number
  /** Added there: it moves the sound to an uneven part of the curve. */
  readonly bias: number
  /** Gains of the bent and of the plain sound, which stay in phase here. */
  readonly bent: number
  readonly plain: number
}

/** Steps of the curve, squared: over a shorter way it is as good as straight. */
const shortWay = 1
const third = 1 / 3
const silence = new Float64Array(2)
const kept = new Float64Array(512)
const places = new Float64Array(512)
/** Sixths of them. */
const values = new Float64Array(512)
const areas = new Float64Array(512)
const areasOfAreas = new Float64Array(512)

/**
 * Bends the samples of one channel. What comes out is the curve's mean over the way from the sample before to the one
 * behind, weighted like a tent: that softens steps which no sample rate could hold. After S. Bilbao, F. Esqueda,
 * J. Parker and V. Välimäki, "Antiderivative Antialiasing for Memoryless Nonlinearities", 2017. All comes a sample late.
 */
export class Shaper {
  private readonly bend: Bend | undefined
  /** Of the latest sample: its place on the curve, the value and the areas there, and what it adds to the next output. */
  private readonly state = new Float64Array(5)
  private latest = 0
  private fresh = true

  /** Without a curve, the sound only comes as late. */
  constructor(bend?: Bend) {
    this.bend = bend
  }

  /** Goes straight from one shape to the other. */
  process(samples: Float64Array, frames: number, from: Shape, to: Shape): void {
    const { bend, latest } = this
    this.latest = samples[frames - 1] as number
    if (!bend) {
      samples.copyWithin(1, 0, frames - 1)
      samples[0] = latest
      return
    }
    if (this.fresh) this.bendAll(bend, silence.fill(0), 2, from, from)
    this.fresh = false
    if (from.plain === 0 && to.plain === 0) {
      this.bendAll(bend, samples, frames, from, to)
      return
    }
    for (let i = 1; i < frames; i++) kept[i] = samples[i - 1] as number
    kept[0] = latest
    this.bendAll(bend, samples, frames, from, to)
    const step = (to.plain - from.plain) / frames
    for (let i = 0; i < frames; i++)
      samples[i] = (samples[i] as number) + (kept[i] as number) * (from.plain + step * (i + 1))
  }

  /** Goes on as the other one would. */
  follow({ state, latest, fresh }: Shaper): void {
    this.state.set(state)
    this.latest = latest
    this.fresh = fresh
  }

  reset(): void {
    this.latest = 0
    this.fresh = true
  }

  private bendAll(bend: Bend, samples: Float64Array, frames: number, from: Shape, to: Shape): void {
    findPlaces(bend, samples, frames, from, to)
    const { state } = this
    const gainStep = (to.bent - from.bent) / frames
    let gain = from.bent
    let rest = restOf(bend, from)
    const restStep = (restOf(bend, to) - rest) / frames
    let formerPlace = state[0] as number
    let formerValue = state[1] as number
    let formerArea = state[2] as number
    let formerAreas = state[3] as number
    let rising = state[4] as number
    for (let i = 0; i < frames; i++) {
      gain += gainStep
      rest += restStep
      const place = places[i] as number
      const value = values[i] as number
      const area = areas[i] as number
      const areaOfArea = areasOfAreas[i] as number
      const way = place - formerPlace
      const grown = areaOfArea - formerAreas
      const both = formerValue + value
      const share = 1 / (way * way + shortWay)
      // The half of the tent that falls from the former sample on, then the one that rises to this sample.
      const falling = (grown - formerArea * way + (both + formerValue)) * share
      samples[i] = (rising + falling) * gain - rest
      rising = (area * way - grown + (both + value)) * share
      formerPlace = place
      formerValue = value
      formerArea = area
      formerAreas = areaOfArea
    }
    state[0] = formerPlace
    state[1] = formerValue
    state[2] = formerArea
    state[3] = formerAreas
    state[4] = rising
  }
}

/** What becomes of silence. */
const restOf = (bend: Bend, { bias, bent }: Shape): number => (bias === 0 ? 0 : bent * bendSample(bend, bias))

/** Where on the curve each sample lies, and what the curve has there. */
function findPlaces(bend: Bend, samples: Float64Array, frames: number, from: Shape, to: Shape): void {
  const lastStep = (bend.length >> 2) - 1
  let drive = from.drive * stepsPerUnit
  let bias = from.bias * stepsPerUnit + middleStep
  const driveStep = (to.drive * stepsPerUnit - drive) / frames
  const biasStep = (to.bias * stepsPerUnit + middleStep - bias) / frames
  for (let i = 0; i < frames; i++) {
    drive += driveStep
    bias += biasStep
    const place = (samples[i] as number) * drive + bias
    const step = Math.max(0, Math.min(lastStep, place | 0))
    const into = place - step
    const area = bend[4 * step + 1] as number
    const halfValue = bend[4 * step + 2] as number
    const rise = (bend[4 * step + 3] as number) * into
    const sum = halfValue + rise
    places[i] = place
    values[i] = halfValue * third + rise
    areas[i] = area + into * (sum + sum + rise)
    areasOfAreas[i] = (bend[4 * step] as number) + into * (area + into * sum)
  }
}
