import { valueData } from '@quavella/qutils/data'
import { ChordKind } from './ChordKind.ts'
import { PitchClass } from './PitchClass.ts'

export class Chord extends valueData<{ root: PitchClass; kind: ChordKind; bass?: PitchClass | undefined }>() {
  /** None for a text of another form; fails when the bass is no pitch class. */
  static parse(text: string): Chord | undefined {
    const [, root, kind = '', bass] = /^([ABCDEFG][#Sb]?)([^/]*)(?:\/(.*))?$/.exec(text) ?? []
    if (root === undefined) return undefined
    return new Chord({
      root: PitchClass.parse(root),
      kind: ChordKind.getByCode(kind),
      bass: bass === undefined ? undefined : PitchClass.parse(bass),
    })
  }

  transpose(semitones: number): Chord {
    return this.copy({ root: this.root.transpose(semitones), bass: this.bass?.transpose(semitones) })
  }

  /**
   * By root, kind and bass; a chord without a bass comes before those with one.
   * @public For lists of chords.
   */
  compareTo(other: Chord): number {
    return (
      this.root.compareTo(other.root) ||
      this.kind.compareTo(other.kind) ||
      (this.bass ? this.bass.compareTo(other.bass) : other.bass ? -1 : 0)
    )
  }

  override toString(): string {
    return `${this.root}${this.kind.code}${this.bass ? `/${this.bass}` : ''}`
  }
}
