import { PitchDetector } from '../../dsp/pitch/PitchDetector.ts'
import { PitchShifter } from '../../dsp/pitch/PitchShifter.ts'
import { controlledEffect, type Processor } from '../controlledEffect.ts'

const latencySeconds = 0.01
/** Seconds to 63 % of a correction, at full strength and at none. */
const fastest = 0.006
const slowest = 0.1
/** How many semitones a voice may stray beyond the middle between two notes before it changes to the other. */
const loyalty = 0.15
/** A vibrato swings around the note that is meant: this share of each hearing counts for it. */
const attention = 0.06
/** So many semitones away from there another note has begun. */
const leap = 0.8
/** What lies in the middle goes up in a major key and down in a minor one. */
const preference = 0.08
/** So many hearings without a pitch are only a consonant, after which the same note may go on. */
const patience = 8
const allNotes = 0xfff
/** From so many semitones on one would hear that formants move too. It goes back a little earlier. */
const far = 2
const near = 1.7

/** Draws a voice to the nearest note that its mask allows; bit 0 stands for C. */
export const vocalTuner = controlledEffect(
  'vocaltunerfx',
  { notemask: [0, allNotes, allNotes], strength: [0, 1, 0.8], prefermajor: [0, 1, 1] },
  ({ notemask, strength, prefermajor }, { sampleRate }, stock) => {
    const detector = new PitchDetector(stock, sampleRate)
    const shifter = new PitchShifter(stock, sampleRate, latencySeconds, detector)
    const tuning = new Tuning(sampleRate)
    const ratios = new Float32Array(128)
    return {
      latency: shifter.latency,
      tune() {
        tuning.mask = notemask.choice
        tuning.strength = strength.value
        tuning.lean = prefermajor.on ? preference : -preference
      },
      process(left, right, frames) {
        let tuned = 0
        let heard = detector.hear(left, right, 0, frames)
        while (heard < frames) {
          tuning.fill(ratios, tuned, heard)
          tuned = heard
          tuning.hear(detector.period)
          heard = detector.hear(left, right, heard + 1, frames)
        }
        tuning.fill(ratios, tuned, frames)
        const distance = Math.abs(tuning.moved)
        if (distance > far) shifter.beatByBeat = true
        else if (distance < near) shifter.beatByBeat = false
        shifter.process(left, right, ratios, frames)
      },
      reset() {
        for (const part of [detector, shifter, tuning]) part.reset()
      },
    } satisfies Processor
  },
)

/** Decides how far the voice has to be moved. */
class Tuning {
  mask = allNotes
  strength = 1
  lean = 0
  private readonly sampleRate: number
  private note = Number.NaN
  private meant = Number.NaN
  private wanted = 0
  /** Semitones by which the voice sounds higher. */
  moved = 0
  private ratio = 1
  private share = 0
  private hearingsWithout = 0

  constructor(sampleRate: number) {
    this.sampleRate = sampleRate
  }

  /** 0 stands for no pitch. */
  hear(period: number): void {
    this.share = 1 - Math.exp(-1 / (this.sampleRate * (fastest + (slowest - fastest) * (1 - this.strength))))
    this.ratio = 2 ** (this.moved / 12)
    this.hearingsWithout = period === 0 ? this.hearingsWithout + 1 : 0
    if (this.mask === 0 || this.hearingsWithout > patience) {
      this.forget()
      return
    }
    if (period === 0) return
    const pitch = 69 + 12 * Math.log2(this.sampleRate / period / 440)
    this.meant = Math.abs(pitch - this.meant) < leap ? this.meant + (pitch - this.meant) * attention : pitch
    this.note = this.noteFor(this.meant)
    this.wanted = (this.note - pitch) * this.strength
  }

  /** By how much higher each of the next samples has to sound. */
  fill(ratios: Float32Array, from: number, to: number): void {
    const { wanted, share } = this
    let { moved, ratio } = this
    for (let i = from; i < to; i++) {
      const way = wanted - moved
      if (Math.abs(way) > 1e-5) {
        moved += way * share
        // What an exponential grows by over so short a way.
        const growth = way * share * (Math.LN2 / 12)
        ratio *= 1 + growth + (growth * growth) / 2
      }
      ratios[i] = ratio
    }
    this.moved = moved
    this.ratio = ratio
  }

  reset(): void {
    this.forget()
    this.moved = 0
    this.ratio = 1
    this.hearingsWithout = 0
  }

  private forget(): void {
    this.note = Number.NaN
    this.meant = Number.NaN
    this.wanted = 0
  }

  private noteFor(pitch: number): number {
    let nearest = this.note
    let distance = this.allows(nearest) ? Math.abs(pitch - nearest) - loyalty : Number.POSITIVE_INFINITY
    const middle = Math.round(pitch)
    for (let note = middle - 6; note <= middle + 6; note++) {
      const away = Math.abs(pitch + this.lean - note)
      if (!this.allows(note) || away >= distance) continue
      nearest = note
      distance = away
    }
    return nearest
  }

  private allows(note: number): boolean {
    return !Number.isNaN(note) && (this.mask & (1 << (((note % 12) + 12) % 12))) !== 0
  }
}
