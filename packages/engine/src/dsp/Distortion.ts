import { Biquad } from './Biquad.ts'
import type { Curve } from './curves.ts'
import { Oversampler, oversampling } from './Oversampler.ts'
import type { Stock } from './Stock.ts'

/** Any will do for a filter so far below all sound. */
const relativeRate = 8000
/** Beyond it a curve stays level. */
const reach = 8
const stepsPerUnit = 256
const tableFrames = 2 * reach * stepsPerUnit
/** Where silence stands in the table. */
const centre = reach * stepsPerUnit

/** A curve ready for use: its values, then the area under it up to each of them. */
export type Bend = Float64Array<ArrayBuffer>

export const bendFrom = (stock: Stock, curve: Curve): Bend =>
  stock.table(`bend ${curve.id}`, () => writeBend(curve, new Float64Array(2 * tableFrames + 4)))

const noBend: Bend = new Float64Array(0)

/** Makes a bend of one's own follow another curve. Takes a while. */
export function writeBend(curve: Curve, bend: Bend): Bend {
  const [values, areas] = partsOf(bend)
  for (let i = 0; i < values.length; i++) values[i] = curve(i / stepsPerUnit - reach)
  for (let i = 1; i < areas.length; i++)
    areas[i] = (areas[i - 1] as number) + ((values[i - 1] as number) + (values[i] as number)) / 2
  return bend
}

const partsOf = (bend: Bend): [values: Bend, areas: Bend] => [
  bend.subarray(0, tableFrames + 2),
  bend.subarray(tableFrames + 2),
]

/**
 * Bends every sample by a curve, without the false tones that its harmonics would fold back to. New gains take over
 * within a block.
 */
export class Distortion {
  /** Gain before the curve. */
  drive = 1
  /** Gains of the bent and of the plain sound, which stay in phase here. */
  bent = 0
  plain = 1
  private readonly former = { drive: Number.NaN, bent: 0, plain: 0 }
  private readonly oversampler = new Oversampler()
  private table = noBend
  private area = noBend
  private readonly left: Side = { sample: 0, place: centre }
  private readonly right: Side = { sample: 0, place: centre }
  /** An uneven curve leaves a constant behind, which this takes away. */
  private readonly leveller = new Biquad(relativeRate)

  /** Without a curve the sound only goes the same way, so that it stays in phase with a distorted one. */
  constructor(bend?: Bend) {
    if (bend) {
      this.bendBy(bend)
      this.bent = 1
      this.plain = 0
    }
    this.leveller.highpass(1.5, 0.5)
  }

  bendBy(bend: Bend): void {
    const [values, areas] = partsOf(bend)
    this.table = values
    this.area = areas
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { oversampler, former, drive, bent, plain } = this
    if (Number.isNaN(former.drive)) this.arrive()
    oversampler.up(left, right, frames)
    if (bent !== 0 || plain !== 1 || former.bent !== 0 || former.plain !== 1) {
      this.bend(oversampler.left, frames * oversampling, this.left)
      this.bend(oversampler.right, frames * oversampling, this.right)
    } else {
      this.pass(oversampler.left, frames * oversampling, this.left)
      this.pass(oversampler.right, frames * oversampling, this.right)
    }
    oversampler.down(left, right, frames)
    this.leveller.process(left, right, frames)
    if (former.drive !== drive || former.bent !== bent || former.plain !== plain) this.arrive()
  }

  /** The next gains hold at once. */
  reset(): void {
    this.oversampler.reset()
    this.leveller.reset()
    this.former.drive = Number.NaN
    for (const side of [this.left, this.right]) {
      side.sample = 0
      side.place = centre
    }
  }

  private arrive(): void {
    this.former.drive = this.drive
    this.former.bent = this.bent
    this.former.plain = this.plain
  }

  /**
   * Takes the mean of the curve between each sample and the one before it, which softens the steps that even a
   * higher sample rate cannot hold.
   */
  private bend(samples: Float32Array, frames: number, side: Side): void {
    const { table, area, former } = this
    let { drive, bent, plain } = former
    const driveStep = (this.drive - drive) / frames
    const bentStep = (this.bent - bent) / frames
    const plainStep = (this.plain - plain) / frames
    let { sample: lastSample, place: lastPlace } = side
    // The curve may have become another one since.
    let lastArea = this.areaUpTo(lastPlace)
    for (let i = 0; i < frames; i++) {
      drive += driveStep
      bent += bentStep
      plain += plainStep
      const sample = samples[i] as number
      const place = (sample * drive + reach) * stepsPerUnit
      const inTable = Math.max(0, Math.min(tableFrames, place))
      const index = inTable | 0
      const beyond = inTable - index
      const from = table[index] as number
      const slope = (table[index + 1] as number) - from
      const bentHere = from + slope * beyond
      const areaHere =
        (area[index] as number) + (beyond * (from + bentHere)) / 2 + (place - inTable) * bentHere
      const way = place - lastPlace
      const mean = Math.abs(way) > 0.01 ? (areaHere - lastArea) / way : bentHere
      samples[i] = mean * bent + ((sample + lastSample) / 2) * plain
      lastSample = sample
      lastPlace = place
      lastArea = areaHere
    }
    side.sample = lastSample
    side.place = lastPlace
  }

  /** What `bend` makes of plain sound alone, in less time. */
  private pass(samples: Float32Array, frames: number, side: Side): void {
    let last = side.sample
    for (let i = 0; i < frames; i++) {
      const sample = samples[i] as number
      samples[i] = (sample + last) / 2
      last = sample
    }
    side.sample = last
    side.place = (last * this.drive + reach) * stepsPerUnit
  }

  private areaUpTo(place: number): number {
    const { table, area } = this
    const inTable = Math.max(0, Math.min(tableFrames, place))
    const index = inTable | 0
    const beyond = inTable - index
    const from = table[index] as number
    const bentHere = from + ((table[index + 1] as number) - from) * beyond
    return (area[index] as number) + (beyond * (from + bentHere)) / 2 + (place - inTable) * bentHere
  }
}

/** The latest sample of one channel, and where it stands in the table. */
interface Side {
  sample: number
  place: number
}
