import { clamp } from '@quavella/qutils/numbers'
import { PitchClass } from './PitchClass.ts'

type Letter = 'A' | 'B' | 'C' | 'D' | 'E' | 'F' | 'G'
type Octave = 'M2' | 'M1' | 0 | 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8
type Outside = 'CbM2' | `${'GS' | 'Ab' | 'A' | 'AS' | 'Bb' | 'B' | 'BS'}8`
/** The name of a constant: `CS3` is C#3, `BbM1` is Bb-1. */
type PitchName = Exclude<`${Letter}${'' | 'S' | 'b'}${Octave}`, Outside>

/** Lends `Pitch` the types of its constants; they are set with the class. */
const Constants = class {} as (new () => object) & { readonly [Name in PitchName]: Pitch }

const octaves = [-2, -1, 0, 1, 2, 3, 4, 5, 6, 7, 8]
const names = 'Cb C C# Db D D# Eb E E# Fb F F# Gb G G# Ab A A# Bb B B#'.split(' ').map(PitchClass.get)
const lastMidiPitch = 127

/** A pitch class in an octave; C3 is MIDI 60. Each pitch exists once, so pitches compare by identity. */
export class Pitch extends Constants {
  /** Octave by octave, from the lowest. */
  static readonly all: readonly Pitch[] = octaves
    .flatMap((octave) => names.map((pitchClass) => new Pitch(pitchClass, octave)))
    .filter(({ midiPitch }) => midiPitch >= 0 && midiPitch <= lastMidiPitch)
  private static readonly byName = new Map(
    Pitch.all.flatMap((pitch) => [
      [pitch.toString(), pitch],
      [pitch.toStringNoDash(), pitch],
    ]),
  )
  /** The pitches that sound the same, by MIDI number. */
  private static readonly twins: readonly (readonly Pitch[])[] = [
    ...Map.groupBy(Pitch.all, ({ midiPitch }) => midiPitch),
  ]
    .sort(([a], [b]) => a - b)
    .map(([, twins]) => twins)
  private static readonly naturalsAndFlats = Pitch.twins.map(
    (twins) =>
      (twins.find(({ pitchClass }) => pitchClass.isNatural) ??
        twins.find(({ pitchClass }) => pitchClass.isFlat)) as Pitch,
  )
  static readonly re = /^([ABCDEFG][b#S]?)([M-]?[0-9])$/

  static {
    const constants = Pitch.all.map((pitch) => [pitch.toStringNoDash().replace('#', 'S'), pitch])
    Object.assign(Pitch, Object.fromEntries(constants))
  }

  static readonly LOWEST = Pitch.CM2
  static readonly HIGHEST = Pitch.G8

  readonly pitchClass: PitchClass
  readonly octave: number
  readonly midiPitch: number
  /** In hertz. */
  readonly frequency: number
  private readonly text: string

  private constructor(pitchClass: PitchClass, octave: number) {
    super()
    this.pitchClass = pitchClass
    this.octave = octave
    this.midiPitch = 12 * octave + pitchClass.offset + 24
    this.frequency = 440 * 2 ** ((this.midiPitch - 69) / 12)
    this.text = `${pitchClass.name}${octave}`
  }

  static get(pitchClass: PitchClass, octave: number): Pitch {
    const name = `${pitchClass.name}${octave}`
    const found = Pitch.byName.get(name)
    if (!found) throw new RangeError(`No such pitch: ${name}`)
    return found
  }

  /** Reads the texts of both `toString` and `toStringNoDash`. */
  static getByName(text: string): Pitch {
    const known = Pitch.byName.get(text)
    if (known) return known
    const [, name, octave] = Pitch.re.exec(text) ?? []
    if (name === undefined || octave === undefined) throw new SyntaxError(`not a pitch: ${text}`)
    return Pitch.get(PitchClass.parse(name), Number(octave.replace('M', '-')))
  }

  /** The natural where there is one, else the flat. */
  static fromMidi(midiPitch: number): Pitch {
    const found = Pitch.naturalsAndFlats[midiPitch]
    if (!found) throw new RangeError(`No such pitch: ${midiPitch}`)
    return found
  }

  /** @public For notation, which chooses among spellings. */
  static getTwinsByMidiPitch(midiPitch: number): readonly Pitch[] | undefined {
    return Pitch.twins[midiPitch]
  }

  /**
   * All pitches that sound like this one, itself among them.
   * @public For notation, which chooses among spellings.
   */
  getTwins(): readonly Pitch[] {
    return Pitch.twins[this.midiPitch] as readonly Pitch[]
  }

  getNaturalOrFlatTwin(): Pitch {
    return Pitch.fromMidi(this.midiPitch)
  }

  /** Whole octaves keep the spelling; fails outside the range of pitches. */
  transpose(semitones: number): Pitch {
    return semitones % 12 === 0
      ? Pitch.get(this.pitchClass, this.octave + semitones / 12)
      : Pitch.fromMidi(this.midiPitch + semitones)
  }

  transposeClamped(semitones: number): Pitch {
    return Pitch.fromMidi(clamp(this.midiPitch + semitones, 0, lastMidiPitch))
  }

  distanceTo(other: Pitch): number {
    return Math.abs(this.midiPitch - other.midiPitch)
  }

  override toString(): string {
    return this.text
  }

  /** With a negative octave as "M1": the form of the sampler key maps. */
  toStringNoDash(): string {
    return this.text.replace('-', 'M')
  }
}
