/** A written note name without octave. Each exists once, so they compare by identity. */
export class PitchClass {
  private static readonly byName = new Map(
    [
      new PitchClass('C', 0),
      new PitchClass('D', 2),
      new PitchClass('E', 4),
      new PitchClass('F', 5),
      new PitchClass('G', 7),
      new PitchClass('A', 9),
      new PitchClass('B', 11),
      new PitchClass('Cb', -1),
      new PitchClass('Db', 1, 'C#/Db'),
      new PitchClass('Eb', 3, 'D#/Eb'),
      new PitchClass('Fb', 4, 'E#/Fb'),
      new PitchClass('Gb', 6, 'F#/Gb'),
      new PitchClass('Ab', 8, 'G#/Ab'),
      new PitchClass('Bb', 10, 'A#/Bb'),
      new PitchClass('C#', 1, 'C#/Db'),
      new PitchClass('D#', 3, 'D#/Eb'),
      new PitchClass('E#', 5, 'E#/Fb'),
      new PitchClass('F#', 6, 'F#/Gb'),
      new PitchClass('G#', 8, 'G#/Ab'),
      new PitchClass('A#', 10, 'A#/Bb'),
      new PitchClass('B#', 12),
    ].map((pitchClass) => [pitchClass.name, pitchClass]),
  )

  /** The names that transpositions use, by semitones above C. */
  static readonly chromatic: readonly PitchClass[] = 'C Db D Eb E F F# G Ab A Bb B'
    .split(' ')
    .map(PitchClass.get)

  readonly name: string
  /** Semitones above the C of the written octave: −1 for Cb, 12 for B#. */
  readonly offset: number
  /** The label of the black key, such as "C#/Db". */
  readonly twinsName: string | undefined
  /** Semitones above C, 0 to 11. */
  readonly semi: number

  private constructor(name: string, offset: number, twinsName?: string) {
    this.name = name
    this.offset = offset
    this.twinsName = twinsName
    this.semi = (offset + 12) % 12
  }

  static get(name: string): PitchClass {
    const found = PitchClass.byName.get(name)
    if (!found) throw new RangeError(`No such tone: ${name}`)
    return found
  }

  /** Like `get`, and reads a sharp written "S" as well. */
  static parse(text: string): PitchClass {
    return PitchClass.get(text.replace(/^([A-G])S$/, '$1#'))
  }

  static getByOffset(offset: number): PitchClass {
    return PitchClass.chromatic[((offset % 12) + 12) % 12] as PitchClass
  }

  get isSharp(): boolean {
    return this.name.endsWith('#')
  }

  get isFlat(): boolean {
    return this.name.endsWith('b')
  }

  get isNatural(): boolean {
    return this.name.length === 1
  }

  /** The accidental: 1 for a sharp, −1 for a flat. */
  get sharpFlats(): number {
    return Number(this.isSharp) - Number(this.isFlat)
  }

  transpose(semitones: number): PitchClass {
    return PitchClass.getByOffset(this.offset + semitones)
  }

  /** By sound, then flats before naturals before sharps. */
  compareTo(other: PitchClass | undefined): number {
    if (!other) return 1
    return 10 * (this.semi - other.semi) + this.sharpFlats - other.sharpFlats
  }

  toString(): string {
    return this.name
  }
}
