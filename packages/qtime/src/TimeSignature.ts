/** A metre. There is one value for each of the common metres; the others are made when asked for. */
export class TimeSignature {
  static readonly values = [
    new TimeSignature(4, 4),
    new TimeSignature(3, 4),
    new TimeSignature(6, 8),
  ] as const

  readonly beatsPerBar: number
  /** The note value of one beat: 4 for a quarter note, 8 for an eighth note. */
  readonly beatUnit: number
  readonly code: string

  private constructor(beatsPerBar: number, beatUnit: number) {
    this.beatsPerBar = beatsPerBar
    this.beatUnit = beatUnit
    this.code = `${beatsPerBar}/${beatUnit}`
  }

  static fromCode(code: string): TimeSignature | undefined {
    const common = TimeSignature.values.find((signature) => signature.code === code)
    if (common) return common
    const [, beatsPerBar, beatUnit] = /^\s*([+-]?\d+)\s*\/\s*([+-]?\d+)\s*$/.exec(code) ?? []
    return TimeSignature.custom(Number(beatsPerBar), Number(beatUnit))
  }

  /** None unless there are 1 to 99 beats of a quarter or an eighth note. */
  static custom(beatsPerBar: number, beatUnit: number): TimeSignature | undefined {
    const valid =
      Number.isInteger(beatsPerBar) &&
      beatsPerBar >= 1 &&
      beatsPerBar <= 99 &&
      (beatUnit === 4 || beatUnit === 8)
    return valid ? new TimeSignature(beatsPerBar, beatUnit) : undefined
  }

  /** The beats that a listener feels in a bar: compound metres count in groups of three. */
  get feltBeatsPerBar(): number {
    const compound = this.beatUnit === 8 && this.beatsPerBar > 5 && this.beatsPerBar % 3 === 0
    return compound ? this.beatsPerBar / 3 : this.beatsPerBar
  }

  equals(other: unknown): boolean {
    return this === other || (other instanceof TimeSignature && this.code === other.code)
  }
}

/** @public For whoever needs a common metre by name. */
export const [TS_4_4, TS_3_4, TS_6_8] = TimeSignature.values
