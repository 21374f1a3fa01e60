import { doublesFrom, type Stock } from '../Stock.ts'
import { clear, isSilent } from '../sound.ts'
import type { BlockTransform } from './BlockTransform.ts'
import { blockTransform, type ImpulseStage, type SpectrumPair } from './ImpulseSpectrum.ts'

type Pair<Values> = readonly [left: Values, right: Values]

/** Frames after which there is new work: the shortest blocks are as long. */
const unit = 128
/** How much of each channel is heard from the other side too. */
const crossed = 0.2

/** Where sound comes into a space: what is here goes in with the next block. */
export interface Entrance {
  readonly left: Float32Array
  readonly right: Float32Array
}

/**
 * Answers sound as the spaces of impulse responses do, without delay and with its work spread evenly. Each space has its
 * entrance; all their answers are transformed back as one. What comes early tells where the sound is; late echoes have
 * been everywhere, so both sides answer the same sound then.
 */
export class Convolver {
  private readonly stages: Stage[] = []
  private readonly entrances: SpaceEntrance[] = []
  private readonly answer: Pair<Float32Array> = [new Float32Array(unit), new Float32Array(unit)]
  private place = 0

  /** Adds a space, also while others sound. */
  open(stock: Stock, space: readonly ImpulseStage[]): Entrance {
    const entrance = new SpaceEntrance()
    for (const [i, { blockFrames, pairs }] of space.entries()) {
      const isEarly = i === 0
      let stage = this.stages.find((stage) => stage.blockFrames === blockFrames && stage.isEarly === isEarly)
      if (!stage) {
        stage = new Stage(stock, blockFrames, isEarly)
        this.stages.push(stage)
      }
      stage.open(stock, pairs, entrance)
    }
    this.entrances.push(entrance)
    return entrance
  }

  /** Takes what stands in the entrances, and gives the answer. */
  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { answer, entrances } = this
    for (let done = 0; done < frames; ) {
      const count = Math.min(frames - done, unit - this.place)
      for (let i = 0; i < entrances.length; i++) entrances[i]?.gather(done, this.place, count)
      move(answer[0], this.place, left, done, count)
      move(answer[1], this.place, right, done, count)
      done += count
      this.place += count
      if (this.place === unit) this.finishUnit()
    }
    for (let i = 0; i < entrances.length; i++) entrances[i]?.clear(frames)
  }

  reset(): void {
    for (const entrance of this.entrances) entrance.clear(128)
    for (const stage of this.stages) stage.reset()
    for (const samples of this.answer) samples.fill(0)
    this.place = 0
  }

  private finishUnit(): void {
    const { stages, answer } = this
    this.place = 0
    answer[0].fill(0)
    answer[1].fill(0)
    for (let i = 0; i < stages.length; i++) stages[i]?.advance(answer)
  }
}

class SpaceEntrance implements Entrance {
  readonly left = new Float32Array(128)
  readonly right = new Float32Array(128)
  /** The unit that is being gathered. */
  readonly nextLeft = new Float32Array(unit)
  readonly nextRight = new Float32Array(unit)

  gather(from: number, to: number, count: number): void {
    const { left, right, nextLeft, nextRight } = this
    for (let i = 0; i < count; i++) {
      const l = left[from + i] as number
      const r = right[from + i] as number
      nextLeft[to + i] = l + (r - l) * crossed
      nextRight[to + i] = r + (l - r) * crossed
    }
  }

  clear(frames: number): void {
    clear(this.left, this.right, frames)
  }
}

/** Convolution in blocks of one length. */
class Stage {
  readonly blockFrames: number
  readonly isEarly: boolean
  private readonly transform: BlockTransform
  private readonly inputs: Input[] = []
  private readonly sum: Pair<Float64Array>
  private readonly values: Float64Array
  private answer: Pair<Float32Array>
  /** What an answer leaves for the time of the next one. */
  private readonly rest: Pair<Float32Array>
  private heard: Pair<Float32Array>
  /** Units of a block. */
  private readonly steps: number
  private step = 0
  /** The work on a block: that of as many inputs as there were when it began, then the transforms back. */
  private tasks = 0
  private worked = 0
  private working = 0
  private input = 0
  private task = 0
  /** Whether there is anything to transform back. */
  private sounds = false

  constructor(stock: Stock, blockFrames: number, isEarly: boolean) {
    const pair = () => [stock.memory(blockFrames), stock.memory(blockFrames)] as const
    this.blockFrames = blockFrames
    this.isEarly = isEarly
    this.transform = blockTransform(blockFrames)
    this.sum = [doublesFrom(stock, 2 * blockFrames), doublesFrom(stock, 2 * blockFrames)]
    this.values = doublesFrom(stock, 2 * blockFrames)
    this.answer = pair()
    this.rest = pair()
    this.heard = pair()
    this.steps = blockFrames / unit
  }

  open(stock: Stock, pairs: readonly SpectrumPair[], entrance: SpaceEntrance): void {
    const sides = this.isEarly ? 2 : 1
    this.inputs.push(new Input(stock, this.transform, this.blockFrames, pairs, entrance, sides))
  }

  /**
   * Gathers a unit and adds a piece of an answer. Early blocks are answered at once; of the others there is always one
   * that is worked on, and the answer to the one before is heard.
   */
  advance(to: Pair<Float32Array>): void {
    const { inputs, isEarly, steps, step } = this
    for (let i = 0; i < inputs.length; i++) inputs[i]?.gather(step * unit)
    if (!isEarly) this.work(Math.floor(((step + 1) * this.tasks) / steps))
    this.step = (step + 1) % steps
    if (this.step === 0) {
      if (isEarly) {
        this.begin()
        this.work(this.tasks)
      }
      const { answer } = this
      this.answer = this.heard
      this.heard = answer
      if (!isEarly) this.begin()
    }
    add(this.heard[0], this.step * unit, to[0])
    add(this.heard[1], this.step * unit, to[1])
  }

  reset(): void {
    for (const input of this.inputs) input.reset()
    for (const samples of [...this.answer, ...this.rest, ...this.heard]) samples.fill(0)
    this.step = 0
    this.tasks = 0
    this.worked = 0
  }

  private begin(): void {
    const { inputs, sum, transform } = this
    sum[0].fill(0)
    sum[1].fill(0)
    this.sounds = false
    this.tasks = 2 * transform.steps
    for (let i = 0; i < inputs.length; i++) {
      const input = inputs[i] as Input
      input.begin()
      this.tasks += input.tasks
    }
    this.working = inputs.length
    this.worked = 0
    this.input = 0
    this.task = 0
  }

  private work(end: number): void {
    const { inputs, working, values, sum } = this
    for (; this.worked < end; this.worked++) {
      const input = inputs[this.input]
      if (!input || this.input >= working) {
        this.answerSide(this.task++)
        continue
      }
      if (input.work(this.task++, values, sum)) this.sounds = true
      if (this.task < input.tasks) continue
      this.input++
      this.task = 0
    }
  }

  private answerSide(task: number): void {
    const { transform, sum, values } = this
    const side = task < transform.steps ? 0 : 1
    const step = task - side * transform.steps
    const answer = this.answer[side]
    const rest = this.rest[side]
    if (this.sounds) transform.inverse(step, sum[side], values, answer, rest)
    else if (step === 0) {
      answer.set(rest)
      rest.fill(0)
    }
  }
}

/** What a block of the past holds: silence, sound, or something that counts for nothing any more. */
const [silence, sound, refuse] = [0, 1, 2]

/** What came in through one entrance, in blocks of one length. */
class Input {
  /** The work on a block: its transforms, then the products. */
  readonly tasks: number
  private readonly transform: BlockTransform
  private readonly pairs: readonly SpectrumPair[]
  private readonly entrance: SpaceEntrance
  private readonly sides: 1 | 2
  /** The block that is being gathered. */
  private next: readonly Float32Array[]
  /** The block that is worked on. */
  private current: readonly Float32Array[]
  /** The spectra of the latest blocks, a ring: for each block those of its sides. */
  private readonly past: readonly Float32Array[]
  private readonly holds: Uint8Array
  private latest = 0

  /** With two `sides` each answers what comes from there, with one both answer what comes from anywhere. */
  constructor(
    stock: Stock,
    transform: BlockTransform,
    blockFrames: number,
    pairs: readonly SpectrumPair[],
    entrance: SpaceEntrance,
    sides: 1 | 2,
  ) {
    const memory = (count: number, length: number) =>
      Array.from({ length: count }, () => stock.memory(length))
    this.transform = transform
    this.pairs = pairs
    this.entrance = entrance
    this.sides = sides
    this.next = memory(sides, blockFrames)
    this.current = memory(sides, blockFrames)
    this.past = memory(2 * pairs.length * sides, 2 * blockFrames)
    this.holds = new Uint8Array(2 * pairs.length)
    this.tasks = sides * transform.steps + pairs.length
  }

  gather(at: number): void {
    const { nextLeft, nextRight } = this.entrance
    const first = this.next[0] as Float32Array
    if (this.sides === 2) {
      first.set(nextLeft, at)
      this.next[1]?.set(nextRight, at)
    } else average(nextLeft, nextRight, first, at)
  }

  begin(): void {
    const { next, holds } = this
    this.next = this.current
    this.current = next
    this.latest = (this.latest + 1) % holds.length
    const first = next[0] as Float32Array
    if (!isSilent(first, next[1] ?? first, first.length)) holds[this.latest] = sound
    else if (holds[this.latest] === sound) holds[this.latest] = refuse
  }

  /** Whether it adds anything to the sum. */
  work(task: number, values: Float64Array, sum: Pair<Float64Array>): boolean {
    const { transform, sides } = this
    const pair = task - sides * transform.steps
    if (pair >= 0) return this.multiply(pair, sum)
    if (this.holds[this.latest] !== sound) return false
    const side = task < transform.steps ? 0 : 1
    const spectrum = this.past[this.latest * sides + side] as Float32Array
    transform.forward(task - side * transform.steps, this.current[side] as Float32Array, values, spectrum)
    return false
  }

  reset(): void {
    for (const samples of [...this.next, ...this.current]) samples.fill(0)
    this.holds.fill(refuse)
  }

  private multiply(place: number, sum: Pair<Float64Array>): boolean {
    const { holds, latest } = this
    const one = (latest - 2 * place + holds.length) % holds.length
    const other = (latest - 2 * place - 1 + holds.length) % holds.length
    if (holds[one] !== sound && holds[other] !== sound) return false
    const { bins, spectra } = this.pairs[place] as SpectrumPair
    const a = this.recall(one, 0)
    const b = this.recall(other, 0)
    const leftInA = spectra[0] as Float32Array
    const rightInA = spectra[1] as Float32Array
    const leftInB = spectra[2] as Float32Array
    const rightInB = spectra[3] as Float32Array
    if (this.sides === 2) {
      addProducts(sum[0], a, leftInA, b, leftInB, bins)
      addProducts(sum[1], this.recall(one, 1), rightInA, this.recall(other, 1), rightInB, bins)
    } else addToBoth(sum[0], sum[1], a, leftInA, rightInA, b, leftInB, rightInB, bins)
    return true
  }

  private recall(place: number, side: number): Float32Array {
    const { holds, past, sides } = this
    if (holds[place] === refuse) {
      for (let i = 0; i < sides; i++) past[place * sides + i]?.fill(0)
      holds[place] = silence
    }
    return past[place * sides + side] as Float32Array
  }
}

function move(from: Float32Array, at: number, to: Float32Array, place: number, count: number): void {
  for (let i = 0; i < count; i++) to[place + i] = from[at + i] as number
}

function average(left: Float32Array, right: Float32Array, into: Float32Array, at: number): void {
  for (let i = 0; i < left.length; i++) into[at + i] = ((left[i] as number) + (right[i] as number)) / 2
}

/** Adds so many samples as `sum` has, from index `start` on. */
function add(samples: Float32Array, start: number, sum: Float32Array): void {
  for (let i = 0; i < sum.length; i++) sum[i] = (sum[i] as number) + (samples[start + i] as number)
}

/** Adds the sounds `a` and `b` as the spaces `inA` and `inB` answer them: two at once take little longer than one. */
function addProducts(
  sum: Float64Array,
  a: Float32Array,
  inA: Float32Array,
  b: Float32Array,
  inB: Float32Array,
  bins: number,
): void {
  for (let i = 0; i < 2 * bins; i += 2) {
    const reA = a[i] as number
    const imA = a[i + 1] as number
    const reInA = inA[i] as number
    const imInA = inA[i + 1] as number
    const reB = b[i] as number
    const imB = b[i + 1] as number
    const reInB = inB[i] as number
    const imInB = inB[i + 1] as number
    sum[i] = (sum[i] as number) + (reA * reInA - imA * imInA + (reB * reInB - imB * imInB))
    sum[i + 1] = (sum[i + 1] as number) + (reA * imInA + imA * reInA + (reB * imInB + imB * reInB))
  }
}

/** The same for both sides, which answer the same sounds. */
function addToBoth(
  left: Float64Array,
  right: Float64Array,
  a: Float32Array,
  leftInA: Float32Array,
  rightInA: Float32Array,
  b: Float32Array,
  leftInB: Float32Array,
  rightInB: Float32Array,
  bins: number,
): void {
  for (let i = 0; i < 2 * bins; i += 2) {
    const reA = a[i] as number
    const imA = a[i + 1] as number
    const reB = b[i] as number
    const imB = b[i + 1] as number
    const reLeftA = leftInA[i] as number
    const imLeftA = leftInA[i + 1] as number
    const reLeftB = leftInB[i] as number
    const imLeftB = leftInB[i + 1] as number
    left[i] = (left[i] as number) + (reA * reLeftA - imA * imLeftA + (reB * reLeftB - imB * imLeftB))
    left[i + 1] = (left[i + 1] as number) + (reA * imLeftA + imA * reLeftA + (reB * imLeftB + imB * reLeftB))
    const reRightA = rightInA[i] as number
    const imRightA = rightInA[i + 1] as number
    const reRightB = rightInB[i] as number
    const imRightB = rightInB[i + 1] as number
    right[i] = (right[i] as number) + (reA * reRightA - imA * imRightA + (reB * reRightB - imB * imRightB))
    right[i + 1] =
      (right[i + 1] as number) + (reA * imRightA + imA * reRightA + (reB * imRightB + imB * reRightB))
  }
}
