/** The kind of a chord. There is one for each code, so kinds compare by identity. */
export class ChordKind {
  private static readonly byCode = new Map<string, ChordKind>()

  static readonly dim = ChordKind.getByCode('dim')
  static readonly dominant7 = ChordKind.getByCode('7')
  static readonly major = ChordKind.getByCode('')
  static readonly major7 = ChordKind.getByCode('maj7')
  static readonly augmented = ChordKind.getByCode('+')
  static readonly sixth = ChordKind.getByCode('6')
  static readonly minor = ChordKind.getByCode('m')
  static readonly minor6 = ChordKind.getByCode('m6')
  static readonly minor7 = ChordKind.getByCode('m7')
  static readonly minor7Flat5 = ChordKind.getByCode('m7b5')
  static readonly minorMajor7 = ChordKind.getByCode('mMaj7')
  static readonly sus = ChordKind.getByCode('sus')
  static readonly sus2 = ChordKind.getByCode('sus2')

  /** What follows the root in the text of a chord. */
  readonly code: string

  private constructor(code: string) {
    this.code = code
  }

  /** A code that is not known yet becomes a new kind. */
  static getByCode(code: string): ChordKind {
    const kind = ChordKind.byCode.get(code) ?? new ChordKind(code)
    ChordKind.byCode.set(code, kind)
    return kind
  }

  compareTo(other: ChordKind): number {
    if (this === other) return 0
    return this.code < other.code ? -1 : 1
  }
}
