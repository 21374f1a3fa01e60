import { Chord } from '@quavella/qpitch/Chord'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { TrackType } from '@quavella/qproject/TrackType'
import { data } from '@quavella/qutils/data'
import { sameFields } from '@quavella/qutils/equals'
import { collect } from '@quavella/qutils/iterables'
import type { LoopRecord } from './LoopRecord.ts'

interface Harmony {
  readonly key: MusicKey | undefined
  /** The key as the catalogue has it, whatever key a copy is in. */
  readonly catalogueKey: MusicKey | undefined
  /** The chords that a loop with several can be had in. */
  readonly chords: readonly Chord[]
}

/** A loop of the catalogue. */
export class Loop1 extends data<Omit<LoopRecord, keyof Harmony> & Harmony>() {
  static fromRecord({ key, chords, ...fields }: LoopRecord): Loop1 {
    const musicKey = MusicKey.getByShortName(key)
    return new Loop1({
      ...fields,
      key: musicKey,
      catalogueKey: musicKey,
      chords: collect(chords, Chord.parse),
    })
  }

  get targetChord(): Chord | undefined {
    return this.chords[0] ?? this.key?.tonicChord
  }

  get displayNameInLoopSelector(): string {
    return this.chords.length > 0 ? `${this.name} ${this.targetChord}` : this.name
  }

  get nameWithBracketedChord(): string {
    return this.targetChord ? `${this.name} [${this.targetChord}]` : this.name
  }

  get trackType(): TrackType {
    if (this.type !== 'midi') return TrackType.loop
    return this.key ? TrackType.keyboard : TrackType.drums
  }

  equals(other: unknown): boolean {
    return sameFields(this, other)
  }
}
