import { dropDenormals } from '../dropDenormals.ts'
import type { Stock } from '../Stock.ts'
import { blend } from '../sound.ts'

const count = 16
const longest = 0.124
/** Seconds of the lines in the largest room. Neighbours, which hear each other first, are far apart. */
const lengths = Array.from({ length: count }, (_, line) => longest * 0.315 ** (((line * 5) % count) / 15))
/** Seconds after which each line is heard, those with even numbers at the left. */
const distances = Array.from({ length: count }, (_, line) => 0.012 + 0.0032 * ((line * 7) % count))
/** The sooner a line is heard, the louder, as walls are. */
const levels = distances.map((seconds, line) => Math.sqrt(0.0017 / seconds) * (line % 3 === 1 ? -1 : 1))
const diffusers = [
  [0.0047, 0.0036],
  [0.0013, 0.0009],
] as const
/** Where the decay of high tones is measured. */
const highTone = 5000
/** How often a second the slowest pairs of lines turn into each other, and by how much more the next ones do. */
const slowest = 0.35
const faster = 0.035
/** Where they begin: x and y. */
const directions = Float64Array.from({ length: count }, (_, line) =>
  line % 2 === 0 ? Math.cos(line / 5) : Math.sin((line - 1) / 5),
)
const crossfadeSeconds = 0.06

/** For all networks: none needs them longer than for a block. The first has what comes out of the lines, 128 samples each. */
const blocks = new Float64Array(128 * count)
const newLeft = new Float64Array(128)
const newRight = new Float64Array(128)
const formerlyHeard = new Float32Array(128)

/**
 * The reverberation of a room: sixteen delay lines that feed each other, behind a smear of the attacks. They are heard
 * where the first walls would be. Pairs of them turn into each other all the time, so that no tone stays and rings.
 */
export class FeedbackDelayNetwork {
  private readonly sampleRate: number
  /** One line after the other: a ring of `length` samples, and its first block again, so that no block is torn. */
  private readonly memory: Float32Array
  private readonly length: number
  /** Counts from the latest reset on, then from `length` to twice that. */
  private position = 0
  private readonly gains = new Float64Array(count)
  private readonly poles = new Float64Array(count)
  private readonly damped = new Float64Array(count)
  private readonly turns = directions.slice()
  private readonly steps = new Float64Array(count)
  private readonly leftDiffusers: readonly Diffuser[]
  private readonly rightDiffusers: readonly Diffuser[]
  private wantedSize = 1
  private size = 0
  private formerSize = 0
  /** The share of the former size that is still heard. */
  private rest = 0

  constructor(stock: Stock, sampleRate: number) {
    this.sampleRate = sampleRate
    this.length = 1 << Math.ceil(Math.log2(longest * sampleRate + 128))
    this.memory = stock.memory(count * (this.length + 128))
    const chain = (stretch: number) =>
      diffusers.map((pair) => new Diffuser(pair[0] * stretch * sampleRate, pair[1] * stretch * sampleRate))
    this.leftDiffusers = chain(1)
    this.rightDiffusers = chain(1.09)
  }

  /**
   * `size` is a share of the largest room, at least 0.3, `decay` the seconds until the sound has sunk by 60 dB,
   * `brightness` the share of them that high tones have.
   */
  tune(size: number, decay: number, brightness: number): void {
    this.wantedSize = size
    const angle = (2 * Math.PI * highTone) / this.sampleRate
    for (let line = 0; line < count; line++) {
      const gain = 10 ** ((-3 * size * (lengths[line] as number)) / decay)
      // A lowpass of one pole that lets the lowest tones through, and this share of the high one.
      const high = gain ** (1 / brightness - 1)
      const bend = 1 - high * high
      const middle = 1 - high * high * Math.cos(angle)
      const pole = bend / (middle + Math.sqrt(middle * middle - bend * bend))
      this.poles[line] = pole
      this.gains[line] = (gain * (1 - pole)) / Math.sqrt(8)
    }
  }

  /** Replaces the sound by its reverberation. */
  process(left: Float32Array, right: Float32Array, frames: number): void {
    for (let i = 0; i < frames; i++) {
      newLeft[i] = (left[i] as number) / 2
      newRight[i] = (right[i] as number) / 2
    }
    for (let i = 0; i < diffusers.length; i++) {
      this.leftDiffusers[i]?.process(newLeft, frames)
      this.rightDiffusers[i]?.process(newRight, frames)
    }
    const before = this.resize(frames)
    this.listen(0, left, frames, before)
    this.listen(1, right, frames, before)
    if (before > 0) for (let line = 0; line < count; line++) this.crossfade(line, frames, before, this.rest)
    for (let line = 0; line < count; line += 4) this.absorb(line, before > 0, frames)
    this.scatter(0, newLeft, newRight, frames)
    this.scatter(1, newRight, newLeft, frames)
    this.close(frames)
    this.position += frames
    if (this.position >= 2 * this.length) this.position -= this.length
    dropDenormals(this.damped)
  }

  reset(): void {
    for (const diffuser of [...this.leftDiffusers, ...this.rightDiffusers]) diffuser.reset()
    this.damped.fill(0)
    this.turns.set(directions)
    this.position = 0
    this.size = 0
    this.rest = 0
  }

  /** Lets a new size take over in a crossfade, which keeps its pitch. Gives the former one's share before the block. */
  private resize(frames: number): number {
    if (this.size === 0) this.size = this.wantedSize
    if (this.rest === 0 && this.size !== this.wantedSize) {
      this.formerSize = this.size
      this.size = this.wantedSize
      this.rest = 1
    }
    const before = this.rest
    this.rest = Math.max(0, before - frames / (crossfadeSeconds * this.sampleRate))
    return before
  }

  /**
   * Where a line holds what came `ago` whole frames before. What is older than the latest reset becomes silence. Fractions
   * would leave waste behind with every call, and the loops over such places would take three times as long.
   */
  private find(line: number, ago: number, frames: number): number {
    const { memory, length } = this
    const begin = line * (length + 128)
    const place = this.position - ago
    if (place < 0) memory.fill(0, begin + length + place, begin + length + Math.min(0, place + frames))
    return (begin + (place & (length - 1))) | 0
  }

  /** Keeps the ends of the rings alike, once the latest block is written. */
  private close(frames: number): void {
    const { memory, length } = this
    const place = this.position & (length - 1)
    if (place >= 128 && place + frames <= length) return
    for (let line = 0; line < count; line++) {
      const begin = line * (length + 128)
      const end = begin + length
      if (place >= 128) memory.copyWithin(begin, end, begin + place + frames)
      else memory.copyWithin(end, begin, begin + 128)
    }
  }

  /** Gives what is heard on a side, while the size changes of both. */
  private listen(side: 0 | 1, heard: Float32Array, frames: number, before: number): void {
    this.listenAt('size', side, heard, frames)
    if (before === 0) return
    this.listenAt('formerSize', side, formerlyHeard, frames)
    blend(formerlyHeard, heard, frames, before, this.rest)
  }

  private listenAt(which: 'size' | 'formerSize', side: 0 | 1, heard: Float32Array, frames: number): void {
    const { memory } = this
    const size = which === 'size' ? this.size : this.formerSize
    const a = this.findWall(side, size, frames)
    const b = this.findWall(side + 2, size, frames)
    const c = this.findWall(side + 4, size, frames)
    const d = this.findWall(side + 6, size, frames)
    const e = this.findWall(side + 8, size, frames)
    const f = this.findWall(side + 10, size, frames)
    const g = this.findWall(side + 12, size, frames)
    const h = this.findWall(side + 14, size, frames)
    const levelA = levels[side] as number
    const levelB = levels[side + 2] as number
    const levelC = levels[side + 4] as number
    const levelD = levels[side + 6] as number
    const levelE = levels[side + 8] as number
    const levelF = levels[side + 10] as number
    const levelG = levels[side + 12] as number
    const levelH = levels[side + 14] as number
    for (let i = 0; i < frames; i++)
      heard[i] =
        (memory[(a + i) | 0] as number) * levelA +
        (memory[(b + i) | 0] as number) * levelB +
        ((memory[(c + i) | 0] as number) * levelC + (memory[(d + i) | 0] as number) * levelD) +
        ((memory[(e + i) | 0] as number) * levelE + (memory[(f + i) | 0] as number) * levelF) +
        ((memory[(g + i) | 0] as number) * levelG + (memory[(h + i) | 0] as number) * levelH)
  }

  private findWall(line: number, size: number, frames: number): number {
    return this.find(line, (size * (distances[line] as number) * this.sampleRate) | 0, frames)
  }

  private findEnd(line: number, size: number, frames: number): number {
    return this.find(line, (size * (lengths[line] as number) * this.sampleRate) | 0, frames)
  }

  /** Puts what comes out of a line while the size changes to where its next sound belongs. */
  private crossfade(line: number, frames: number, from: number, to: number): void {
    const { memory } = this
    const next = this.find(line, 0, frames)
    const former = this.findEnd(line, this.formerSize, frames)
    const current = this.findEnd(line, this.size, frames)
    const slope = (to - from) / frames
    for (let i = 0; i < frames; i++) {
      const old = memory[former + i] as number
      const sample = memory[current + i] as number
      memory[next + i] = sample + (old - sample) * (from + slope * (i + 1))
    }
  }

  /**
   * What comes out of the lines loses what air and walls take, and two neighbours turn into each other. Two pairs at once
   * take a fifth less time than one after the other.
   */
  private absorb(line: number, crossfaded: boolean, frames: number): void {
    const { memory, gains, poles, damped, turns, steps } = this
    const size = crossfaded ? 0 : this.size
    const a = this.findEnd(line, size, frames)
    const b = this.findEnd(line + 1, size, frames)
    const c = this.findEnd(line + 2, size, frames)
    const d = this.findEnd(line + 3, size, frames)
    const gainA = gains[line] as number
    const gainB = gains[line + 1] as number
    const gainC = gains[line + 2] as number
    const gainD = gains[line + 3] as number
    const poleA = poles[line] as number
    const poleB = poles[line + 1] as number
    const poleC = poles[line + 2] as number
    const poleD = poles[line + 3] as number
    let dampedA = damped[line] as number
    let dampedB = damped[line + 1] as number
    let dampedC = damped[line + 2] as number
    let dampedD = damped[line + 3] as number
    this.turn(line, frames)
    this.turn(line + 2, frames)
    let x = turns[line] as number
    let y = turns[line + 1] as number
    let u = turns[line + 2] as number
    let v = turns[line + 3] as number
    const xStep = steps[line] as number
    const yStep = steps[line + 1] as number
    const uStep = steps[line + 2] as number
    const vStep = steps[line + 3] as number
    for (let i = 0; i < frames; i++) {
      x += xStep
      y += yStep
      u += uStep
      v += vStep
      dampedA = (memory[(a + i) | 0] as number) * gainA + dampedA * poleA
      dampedB = (memory[(b + i) | 0] as number) * gainB + dampedB * poleB
      dampedC = (memory[(c + i) | 0] as number) * gainC + dampedC * poleC
      dampedD = (memory[(d + i) | 0] as number) * gainD + dampedD * poleD
      const to = (line * 128 + i) | 0
      blocks[to] = dampedA * x - dampedB * y
      blocks[(to + 128) | 0] = dampedA * y + dampedB * x
      blocks[(to + 256) | 0] = dampedC * u - dampedD * v
      blocks[(to + 384) | 0] = dampedC * v + dampedD * u
    }
    damped[line] = dampedA
    damped[line + 1] = dampedB
    damped[line + 2] = dampedC
    damped[line + 3] = dampedD
    turns[line] = x
    turns[line + 1] = y
    turns[line + 2] = u
    turns[line + 3] = v
  }

  /** Finds the steps of a pointer on a circle; over so short a way it may go straight. */
  private turn(line: number, frames: number): void {
    const { turns, steps } = this
    const x = turns[line] as number
    const y = turns[line + 1] as number
    const turn = (2 * Math.PI * (slowest + faster * line) * frames) / this.sampleRate
    const stretch = 1 / Math.sqrt(1 + turn * turn)
    steps[line] = ((x - y * turn) * stretch - x) / frames
    steps[line + 1] = ((y + x * turn) * stretch - y) / frames
  }

  /** One of each two neighbours hears all others of them, and the new sound. */
  private scatter(line: number, left: Float64Array, right: Float64Array, frames: number): void {
    const { memory } = this
    const next = (2 * (this.length + 128)) | 0
    const place = this.find(line, 0, frames)
    for (let i = 0; i < frames; i++) {
      const from = (line * 128 + i) | 0
      const a = blocks[from] as number
      const b = blocks[(from + 256) | 0] as number
      const c = blocks[(from + 512) | 0] as number
      const d = blocks[(from + 768) | 0] as number
      const e = blocks[(from + 1024) | 0] as number
      const f = blocks[(from + 1280) | 0] as number
      const g = blocks[(from + 1536) | 0] as number
      const h = blocks[(from + 1792) | 0] as number
      const l = left[i] as number
      const r = right[i] as number
      const to = (place + i) | 0
      const abcd = a + b + (c + d) + l
      const efgh = e + f + (g + h)
      memory[to] = abcd + efgh
      memory[(to + 4 * next) | 0] = abcd - efgh
      const abNotCd = a + b - (c + d) + r
      const efNotGh = e + f - (g + h)
      memory[(to + 2 * next) | 0] = abNotCd + efNotGh
      memory[(to + 6 * next) | 0] = abNotCd - efNotGh
      const acNotBd = a - b + (c - d) + r
      const egNotFh = e - f + (g - h)
      memory[(to + next) | 0] = acNotBd + egNotFh
      memory[(to + 5 * next) | 0] = acNotBd - egNotFh
      const adNotBc = a - b - (c - d) + l
      const ehNotFg = e - f - (g - h)
      memory[(to + 3 * next) | 0] = adNotBc + ehNotFg
      memory[(to + 7 * next) | 0] = adNotBc - ehNotFg
    }
  }
}

/** Two allpasses, one behind the other, that turn each click into a short burst. */
class Diffuser {
  private readonly first: Float64Array
  private readonly second: Float64Array
  private firstPlace = 0
  private secondPlace = 0

  constructor(firstFrames: number, secondFrames: number) {
    this.first = new Float64Array(Math.round(firstFrames))
    this.second = new Float64Array(Math.round(secondFrames))
  }

  process(samples: Float64Array, frames: number): void {
    const { first, second } = this
    let { firstPlace, secondPlace } = this
    for (let i = 0; i < frames; i++) {
      const before = first[firstPlace] as number
      const sample = (samples[i] as number) + before * 0.6
      first[firstPlace] = sample
      if (++firstPlace === first.length) firstPlace = 0
      const beforeThat = second[secondPlace] as number
      const next = before - sample * 0.6 + beforeThat * 0.6
      second[secondPlace] = next
      if (++secondPlace === second.length) secondPlace = 0
      samples[i] = beforeThat - next * 0.6
    }
    this.firstPlace = firstPlace
    this.secondPlace = secondPlace
  }

  reset(): void {
    this.first.fill(0)
    this.second.fill(0)
  }
}
