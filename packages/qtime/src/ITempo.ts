import { roundToPrecision } from '@quavella/qutils/numbers'
import { CompositeDuration } from './CompositeDuration.ts'
import { type TimeSignature, TS_4_4 } from './TimeSignature.ts'

/**
 * Whether music can run at so many beats a minute. Tempos a thousandth apart count as the same, so the slowest
 * lies above that.
 */
export const isTempo = (bpm: number): boolean => bpm > 0.001 && bpm <= 1e6

/** Whether a song may reach so far, in beats or seconds. Much further off, a sum with a short pass changes nothing. */
export const isWithinReach = (distance: number): boolean => Math.abs(distance) <= 1e7

/** One constant tempo: the only place where beats and seconds meet. */
export class ITempo {
  readonly bpm: number
  readonly beatsPerSecond: number
  /** The beat at 0 seconds: minus the pickup of the project. */
  readonly startBeat: number
  readonly timeSignature: TimeSignature

  constructor(bpm = 120, startBeat = 0, timeSignature: TimeSignature = TS_4_4) {
    this.bpm = bpm
    this.beatsPerSecond = bpm / 60
    this.startBeat = startBeat + 0 // a pickup of 0 gives −0
    this.timeSignature = timeSignature
  }

  /** Rounded to 10 decimal places, so that a beat turned into seconds comes back as it was. */
  positionToBeat(seconds: number): number {
    return roundToPrecision(seconds * this.beatsPerSecond + this.startBeat)
  }

  beatToPosition(beat: number): number {
    return (beat - this.startBeat) / this.beatsPerSecond
  }

  /** @public For metronomes that know nothing but a tempo. */
  get feltBeatsPerBar(): number {
    return this.timeSignature.feltBeatsPerBar
  }

  /** @public For whoever tries out tempos. */
  setBpm(bpm: number): ITempo {
    return new ITempo(bpm, this.startBeat, this.timeSignature)
  }

  /** A length in beats as bars and note values: "1 bar 1/4 dot note". Without zero the least is a thirty-second note. */
  roundDecimalBeatToString(beats: number, { allowZero = true } = {}): string {
    const duration = CompositeDuration.ofBeats(beats, this.timeSignature)
    return (allowZero ? duration : duration.clampMin()).toString()
  }

  equals(other: unknown): boolean {
    return (
      this === other ||
      (other instanceof ITempo &&
        this.bpm === other.bpm &&
        this.startBeat === other.startBeat &&
        this.timeSignature.equals(other.timeSignature))
    )
  }
}
