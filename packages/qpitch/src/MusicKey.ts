import { Chord } from './Chord.ts'
import { ChordKind } from './ChordKind.ts'
import { PitchClass } from './PitchClass.ts'

/** The mode of a key. A fifth key has the scale of a major key and a chord without third. */
export type MajMin = 'major' | 'minor' | 'fifth'

const modes = {
  major: { suffix: '', steps: [0, 2, 4, 5, 7, 9, 11], chord: ChordKind.major },
  minor: { suffix: 'm', steps: [0, 2, 3, 5, 7, 8, 10], chord: ChordKind.minor },
  fifth: { suffix: 'o', steps: [0, 2, 4, 5, 7, 9, 11], chord: ChordKind.sus },
} satisfies Record<MajMin, { suffix: string; steps: readonly number[]; chord: ChordKind }>

/** Sharps, or flats as negative numbers, of the major keys from C upwards. */
const majorAccidentals = [0, -5, 2, -3, 4, -1, 6, 1, -4, 3, -2, 5]

/** One of 36 keys: twelve tonics in three modes. Each exists once, so keys compare by identity. */
export class MusicKey {
  /** The major, the minor and the fifth keys, each from C upwards. */
  static readonly values: readonly MusicKey[] = (['major', 'minor', 'fifth'] as const).flatMap((majMin) =>
    PitchClass.chromatic.map((tonic) => new MusicKey(tonic, majMin)),
  )
  private static readonly byShortName = new Map(MusicKey.values.map((key) => [key.shortName, key]))

  readonly tonic: PitchClass
  readonly majMin: MajMin
  /** The sharps of the key signature, or its flats as a negative number. */
  readonly accidentals: number
  /** The tonic, the mark "m" for a minor and "o" for a fifth key: the stored form of a key. */
  readonly shortName: string
  /** The scale, in semitones above the tonic. */
  readonly steps: readonly number[]
  /** The pitch classes of the scale, in the order of `steps`. */
  readonly classes: readonly PitchClass[]
  /** The scale, in semitones above C, 0 to 11. */
  readonly pitchesInOffsets: ReadonlySet<number>
  readonly tonicChord: Chord

  private constructor(tonic: PitchClass, majMin: MajMin) {
    const { suffix, steps, chord } = modes[majMin]
    this.tonic = tonic
    this.majMin = majMin
    const relativeMajor = majMin === 'minor' ? tonic.transpose(3) : tonic
    this.accidentals = majorAccidentals[relativeMajor.semi] as number
    this.shortName = tonic.name + suffix
    this.steps = steps
    this.classes = steps.map((step) => tonic.transpose(step))
    this.pitchesInOffsets = new Set(this.classes.map(({ semi }) => semi))
    this.tonicChord = new Chord({ root: tonic, kind: chord })
  }

  /** The key on this tonic, however it is spelled. */
  static getByPitch(tonic: PitchClass, majMin: MajMin): MusicKey {
    return MusicKey.values.find((key) => key.semi === tonic.semi && key.majMin === majMin) as MusicKey
  }

  static getByShortName(text: string): MusicKey | undefined {
    return MusicKey.byShortName.get(text)
  }

  /** The tonic in semitones above C, 0 to 11. */
  get semi(): number {
    return this.tonic.semi
  }

  /** @public For whoever sings higher or lower. */
  transpose(semitones: number): MusicKey {
    return MusicKey.getByPitch(this.tonic.transpose(semitones), this.majMin)
  }

  /** The relative key: the minor key of a major key's signature and the other way round; a fifth key itself. */
  get invertedCircleOfFifths(): MusicKey {
    if (this.majMin === 'fifth') return this
    return this.majMin === 'major'
      ? MusicKey.getByPitch(this.tonic.transpose(-3), 'minor')
      : MusicKey.getByPitch(this.tonic.transpose(3), 'major')
  }

  /** Where material in this key goes in a project in the target key, keeping its mode. */
  transposeIntoTargetKey(target: MusicKey): MusicKey {
    if (this.majMin === 'fifth') return this
    return this.majMin === target.majMin ? target : target.invertedCircleOfFifths
  }

  /** The semitones from this tonic to the other, from `lowerBound` to `lowerBound` + 11; 0 without another key. */
  semiDiffTo(other: MusicKey | undefined, lowerBound = -5): number {
    if (!other) return 0
    const difference = other.semi - this.semi
    const raised = difference < lowerBound ? difference + 12 : difference
    return raised > lowerBound + 11 ? raised - 12 : raised
  }
}
