import { dropDenormals } from './dropDenormals.ts'
import type { Stock } from './Stock.ts'

/** Seconds, without common measure, so that their echoes never fall together. */
const lengths = [0.02257, 0.02711, 0.03109, 0.03643, 0.04127, 0.04691, 0.05303, 0.06007]
const lines = lengths.length
const diffusers = [0.00483, 0.00361, 0.00127, 0.00094]
/** How far the lengths wander: without it the tail rings like metal. */
const wander = 0.00022

/** Dense, smooth reverberation: eight delay lines that feed each other, behind a smear of the attacks. */
export class FeedbackDelayNetwork {
  private readonly sampleRate: number
  private readonly size: number
  private readonly memory: Float32Array
  private readonly frames: Float64Array
  private readonly gains = new Float64Array(lines)
  private readonly damped = new Float64Array(lines)
  private readonly outs = new Float64Array(lines)
  private readonly leftDiffusers: readonly Diffuser[]
  private readonly rightDiffusers: readonly Diffuser[]
  private readonly offsets = new Float64Array(lines)
  private readonly drifts = new Float64Array(lines)
  private damping = 0
  private place = 0
  private phase = 0

  constructor(stock: Stock, sampleRate: number) {
    this.sampleRate = sampleRate
    this.frames = Float64Array.from(lengths, (seconds) => seconds * sampleRate)
    this.size = 2 ** Math.ceil(Math.log2(0.064 * sampleRate))
    this.memory = stock.memory(this.size * lines)
    const chain = (stretch: number) =>
      diffusers.map((seconds) => new Diffuser(Math.round(seconds * stretch * sampleRate)))
    this.leftDiffusers = chain(1)
    this.rightDiffusers = chain(1.09)
  }

  /** `decay` is the seconds until the sound has sunk by 60 dB; `damping`, 0 to 1, takes high tones away sooner. */
  tune(decay: number, damping: number): void {
    this.damping = damping * 0.75
    lengths.forEach((seconds, line) => {
      this.gains[line] = 10 ** ((-3 * seconds) / decay)
    })
  }

  /** Replaces the sound by its reverberation. */
  process(left: Float32Array, right: Float32Array, frames: number): void {
    for (let i = 0; i < diffusers.length; i++) {
      this.leftDiffusers[i]?.process(left, frames)
      this.rightDiffusers[i]?.process(right, frames)
    }
    this.drift(frames)
    const { memory, size, outs, gains, damped, damping, offsets, drifts } = this
    const mask = size - 1
    for (let i = 0; i < frames; i++) {
      const place = this.place
      for (let line = 0; line < lines; line++) {
        const offset = (offsets[line] as number) + (drifts[line] as number)
        offsets[line] = offset
        const whole = Math.floor(offset)
        const start = line * size
        const a = memory[start + ((place - whole) & mask)] as number
        const b = memory[start + ((place - whole - 1) & mask)] as number
        const sample = (a + (b - a) * (offset - whole)) * (gains[line] as number)
        const smooth = sample + ((damped[line] as number) - sample) * damping
        damped[line] = smooth
        outs[line] = smooth
      }
      const a = outs[0] as number
      const b = outs[1] as number
      const c = outs[2] as number
      const d = outs[3] as number
      const e = outs[4] as number
      const f = outs[5] as number
      const g = outs[6] as number
      const h = outs[7] as number
      // Each line hears all others: all but a quarter of the sum is taken from it, which keeps the energy.
      const sum = (a + b + c + d + e + f + g + h) / 4
      const l = (left[i] as number) * 0.5
      const r = (right[i] as number) * 0.5
      const next = (place + 1) & mask
      memory[next] = l + b - sum
      memory[size + next] = r + c - sum
      memory[2 * size + next] = l + d - sum
      memory[3 * size + next] = r + e - sum
      memory[4 * size + next] = f - sum - l
      memory[5 * size + next] = g - sum - r
      memory[6 * size + next] = h - sum - l
      memory[7 * size + next] = a - sum - r
      this.place = next
      left[i] = (a - c + e - g) * 0.5
      right[i] = (b - d + f - h) * 0.5
    }
    dropDenormals(damped)
  }

  reset(): void {
    this.memory.fill(0)
    this.damped.fill(0)
    this.offsets.fill(0)
    this.phase = 0
    for (const diffuser of [...this.leftDiffusers, ...this.rightDiffusers]) diffuser.reset()
  }

  private drift(frames: number): void {
    const { offsets, drifts, sampleRate } = this
    this.phase = (this.phase + (frames / sampleRate) * 0.43) % 1
    for (let line = 0; line < lines; line++) {
      const swing = Math.sin(2 * Math.PI * (this.phase + line / lines)) * wander * sampleRate
      const goal = (this.frames[line] as number) + swing
      const offset = offsets[line] as number
      if (offset === 0) offsets[line] = goal
      drifts[line] = offset === 0 ? 0 : (goal - offset) / frames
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
    for (let i = 0; i < frames; i++) {
      const before = memory[this.place] as number
      const sample = (samples[i] as number) + before * 0.6
      memory[this.place] = sample
      samples[i] = before - sample * 0.6
      if (++this.place === memory.length) this.place = 0
    }
  }

  reset(): void {
    this.memory.fill(0)
  }
}
