import { dropDenormals } from './dropDenormals.ts'
import type { Stock } from './Stock.ts'
import { clear, copy } from './sound.ts'

const count = 16
const longest = 0.124
/** Seconds of the lines in the largest room. Neighbours, which hear each other first, are far apart. */
const lengths = Array.from({ length: count }, (_, line) => longest * 0.315 ** (((line * 5) % count) / 15))
/** Seconds after which each line is heard, those with even numbers at the left. */
const distances = Array.from({ length: count }, (_, line) => 0.012 + 0.0032 * ((line * 7) % count))
/** The sooner a line is heard, the louder, as walls are. */
const levels = distances.map((seconds, line) => Math.sqrt(0.0017 / seconds) * (line % 3 === 1 ? -1 : 1))
const diffusers = [0.0047, 0.0036, 0.0013, 0.0009]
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
  private readonly leftDiffusers: readonly Diffuser[]
  private readonly rightDiffusers: readonly Diffuser[]
  /** What comes out of the lines, 128 samples each. */
  private readonly blocks = new Float64Array(128 * count)
  private readonly newLeft = new Float32Array(128)
  private readonly newRight = new Float32Array(128)
  private wantedSize = 1
  private size = 0
  private formerSize = 0
  /** The share of the former size that is still heard. */
  private rest = 0

  constructor(stock: Stock, sampleRate: number) {
    this.sampleRate = sampleRate
    this.length = 2 ** Math.ceil(Math.log2(longest * sampleRate + 128))
    this.memory = stock.memory(count * (this.length + 128))
    const chain = (stretch: number) =>
      diffusers.map((seconds) => new Diffuser(Math.round(seconds * stretch * sampleRate)))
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
    const { newLeft, newRight } = this
    for (let i = 0; i < diffusers.length; i++) {
      this.leftDiffusers[i]?.process(left, frames)
      this.rightDiffusers[i]?.process(right, frames)
    }
    copy(left, newLeft, frames)
    copy(right, newRight, frames)
    clear(left, right, frames)
    const before = this.resize(frames)
    for (let line = 0; line < count; line += 4) {
      this.listen(line, this.size, left, right, frames, 1 - before, 1 - this.rest)
      if (before > 0) this.listen(line, this.formerSize, left, right, frames, before, this.rest)
    }
    if (before > 0) for (let line = 0; line < count; line++) this.crossfade(line, frames, before, this.rest)
    for (let line = 0; line < count; line += 2) this.absorb(line, before > 0 ? 0 : this.size, frames)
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

  /** Where a line holds what came so many seconds ago. What is older than the latest reset becomes silence. */
  private find(line: number, seconds: number, frames: number): number {
    const { memory, length } = this
    const begin = line * (length + 128)
    // With numbers that might be fractions, the loops over them take three times as long.
    const place = this.position - ((seconds * this.sampleRate) | 0)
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

  /** Adds what is heard of four lines. */
  private listen(
    line: number,
    size: number,
    left: Float32Array,
    right: Float32Array,
    frames: number,
    from: number,
    to: number,
  ): void {
    const { memory } = this
    const a = this.find(line, size * (distances[line] as number), frames)
    const b = this.find(line + 1, size * (distances[line + 1] as number), frames)
    const c = this.find(line + 2, size * (distances[line + 2] as number), frames)
    const d = this.find(line + 3, size * (distances[line + 3] as number), frames)
    const levelA = levels[line] as number
    const levelB = levels[line + 1] as number
    const levelC = levels[line + 2] as number
    const levelD = levels[line + 3] as number
    const slope = (to - from) / frames
    for (let i = 0; i < frames; i++) {
      const share = from + slope * (i + 1)
      left[i] =
        (left[i] as number) +
        ((memory[(a + i) | 0] as number) * levelA + (memory[(c + i) | 0] as number) * levelC) * share
      right[i] =
        (right[i] as number) +
        ((memory[(b + i) | 0] as number) * levelB + (memory[(d + i) | 0] as number) * levelD) * share
    }
  }

  /** Puts what comes out of a line while the size changes to where its next sound belongs. */
  private crossfade(line: number, frames: number, from: number, to: number): void {
    const { memory } = this
    const seconds = lengths[line] as number
    const next = this.find(line, 0, frames)
    const former = this.find(line, this.formerSize * seconds, frames)
    const current = this.find(line, this.size * seconds, frames)
    const slope = (to - from) / frames
    for (let i = 0; i < frames; i++) {
      const old = memory[former + i] as number
      const sample = memory[current + i] as number
      memory[next + i] = sample + (old - sample) * (from + slope * (i + 1))
    }
  }

  /** What comes out of two neighbours loses what air and walls take, and turns into each other. */
  private absorb(line: number, size: number, frames: number): void {
    const { memory, gains, poles, damped, turns, blocks } = this
    const a = this.find(line, size * (lengths[line] as number), frames)
    const b = this.find(line + 1, size * (lengths[line + 1] as number), frames)
    const gainA = gains[line] as number
    const gainB = gains[line + 1] as number
    const poleA = poles[line] as number
    const poleB = poles[line + 1] as number
    let dampedA = damped[line] as number
    let dampedB = damped[line + 1] as number
    // A pointer on a circle; over so short a way it may go straight.
    let x = turns[line] as number
    let y = turns[line + 1] as number
    const turn = (2 * Math.PI * (slowest + faster * line) * frames) / this.sampleRate
    const stretch = 1 / Math.sqrt(1 + turn * turn)
    turns[line] = (x - y * turn) * stretch
    turns[line + 1] = (y + x * turn) * stretch
    const xStep = ((turns[line] as number) - x) / frames
    const yStep = ((turns[line + 1] as number) - y) / frames
    const first = line * 128
    const second = first + 128
    for (let i = 0; i < frames; i++) {
      x += xStep
      y += yStep
      dampedA = (memory[(a + i) | 0] as number) * gainA + dampedA * poleA
      dampedB = (memory[(b + i) | 0] as number) * gainB + dampedB * poleB
      blocks[(first + i) | 0] = dampedA * x - dampedB * y
      blocks[(second + i) | 0] = dampedA * y + dampedB * x
    }
    damped[line] = dampedA
    damped[line + 1] = dampedB
  }

  /** One of each two neighbours hears all others of them, and the new sound. */
  private scatter(line: number, left: Float32Array, right: Float32Array, frames: number): void {
    const { memory, blocks } = this
    const next = 2 * (this.length + 128)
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
      const l = (left[i] as number) / 2
      const r = (right[i] as number) / 2
      const to = (place + i) | 0
      const ab = a + b
      const cd = c + d
      const ef = e + f
      const gh = g + h
      memory[to] = ab + cd + ef + gh + l
      memory[(to + 4 * next) | 0] = ab + cd - ef - gh + l
      memory[(to + 2 * next) | 0] = ab - cd + ef - gh + r
      memory[(to + 6 * next) | 0] = ab - cd - ef + gh + r
      const aNotB = a - b
      const cNotD = c - d
      const eNotF = e - f
      const gNotH = g - h
      memory[(to + next) | 0] = aNotB + cNotD + eNotF + gNotH + r
      memory[(to + 5 * next) | 0] = aNotB + cNotD - eNotF - gNotH + r
      memory[(to + 3 * next) | 0] = aNotB - cNotD + eNotF - gNotH + l
      memory[(to + 7 * next) | 0] = aNotB - cNotD - eNotF + gNotH + l
    }
  }
}

/** An allpass that turns each click into a short burst. */
class Diffuser {
  private readonly memory: Float32Array
  private place = 0

  constructor(frames: number) {
    this.memory = new Float32Array(frames)
  }

  process(samples: Float32Array, frames: number): void {
    const { memory } = this
    const { length } = memory
    let place = this.place
    for (let i = 0; i < frames; i++) {
      const before = memory[place] as number
      const sample = (samples[i] as number) + before * 0.6
      memory[place] = sample
      samples[i] = before - sample * 0.6
      if (++place === length) place = 0
    }
    this.place = place
  }

  reset(): void {
    this.memory.fill(0)
  }
}
