import { Chord } from '@quavella/qpitch/Chord'
import { ChordKind } from '@quavella/qpitch/ChordKind'
import { MusicKey } from '@quavella/qpitch/MusicKey'

const isMajorOrMinor = ({ kind }: Chord) => kind === ChordKind.major || kind === ChordKind.minor

function keyOf({ root, kind }: Chord): MusicKey {
  if (kind === ChordKind.major) return MusicKey.getByPitch(root, 'major')
  return MusicKey.getByPitch(root, kind === ChordKind.minor ? 'minor' : 'fifth')
}

/** Tells how material moves when a project changes its key: it keeps its mode, so A minor goes with C major. */
export class TransposeByChord {
  private readonly origin: Chord | undefined
  private readonly target: Chord

  constructor(originKey: MusicKey | undefined, targetKey: MusicKey) {
    this.origin = originKey?.tonicChord
    this.target = targetKey.tonicChord
  }

  /** The chord that stands in the place of this one, or of the project's when there is none. */
  newChord(chord: Chord | undefined): Chord {
    const { target } = this
    const origin = chord ?? this.origin
    if (!origin || !isMajorOrMinor(origin) || !isMajorOrMinor(target)) return target
    const { tonic, tonicChord } = this.relativeTarget(keyOf(origin))
    return new Chord({ root: tonic, kind: tonicChord.kind, bass: target.bass })
  }

  /** How far material in this chord goes, or in the project's when there is none; in semitones. */
  semiDiff(chord?: Chord): number {
    const origin = chord ?? this.origin
    if (!origin) return 0
    const key = keyOf(origin)
    return key.semiDiffTo(this.relativeTarget(key))
  }

  private relativeTarget(key: MusicKey): MusicKey {
    const target = keyOf(this.target)
    return target.majMin === 'fifth' ? target : key.transposeIntoTargetKey(target)
  }
}
