import { data } from '@quavella/qutils/data'
import { NoteFraction } from './NoteFraction.ts'
import type { TimeSignature } from './TimeSignature.ts'

/** Triplets have no exact number of beats: a length this little below a note value still counts as it. */
const tolerance = 1e-9

/** A length as people read it: whole bars, whole notes, and the longest note value that fits in the rest. */
export class CompositeDuration extends data<{ bars: number; notes: number; fraction: NoteFraction }>() {
  static ofBeats(beats: number, { beatsPerBar, beatUnit }: TimeSignature): CompositeDuration {
    const bars = Math.floor(beats / beatsPerBar + tolerance)
    const wholeNotes = Math.max(0, beats - bars * beatsPerBar) / beatUnit + tolerance
    const notes = Math.floor(wholeNotes)
    const fitting = Object.values(NoteFraction).find(({ fraction }) => fraction <= wholeNotes - notes)
    return new CompositeDuration({ bars, notes, fraction: fitting ?? NoteFraction.Zero })
  }

  /** At least a thirty-second note. */
  clampMin(): CompositeDuration {
    const { bars, notes, fraction } = this
    const tooShort = bars === 0 && notes === 0 && fraction.fraction < NoteFraction.ThirtySecond.fraction
    return tooShort ? this.copy({ fraction: NoteFraction.ThirtySecond }) : this
  }

  override toString(): string {
    const { bars, notes, fraction } = this
    const hasFraction = fraction !== NoteFraction.Zero
    const parts: string[] = []
    if (bars !== 0) parts.push(bars === 1 ? '1 bar' : `${bars} bars`)
    if (notes !== 0) parts.push(hasFraction ? `${notes}` : notes === 1 ? '1 note' : `${notes} notes`)
    if (hasFraction) parts.push(`${fraction.label} note`)
    return parts.join(' ') || '0'
  }
}
