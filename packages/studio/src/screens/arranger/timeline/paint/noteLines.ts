import type { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import { clamp } from '@quavella/qutils/numbers'

/** The lines on which the notes of a region are drawn: two to four octaves around their middle. */
interface NoteLines {
  readonly count: number
  /** The MIDI pitch of the lowest line. */
  readonly first: number
}

const known = new WeakMap<NoteBlob, NoteLines>()

export function noteLinesOf(blob: NoteBlob): NoteLines {
  const lines = known.get(blob) ?? findLines(blob)
  known.set(blob, lines)
  return lines
}

function findLines({ notes }: NoteBlob): NoteLines {
  // Each once: a call takes no more arguments than fit on the stack.
  const pitches = [...new Set(notes.map(({ pitch }) => pitch.midiPitch))]
  const lowest = pitches.length > 0 ? Math.min(...pitches) : 0
  const highest = pitches.length > 0 ? Math.max(...pitches) : 127
  const count = 12 * clamp(Math.ceil((highest - lowest + 1) / 12), 2, 4)
  return { count, first: Math.ceil((lowest + highest) / 2 - count / 2) }
}

/** Counted from below; pitches beyond the lines begin anew at the other end. */
export const lineOf = (midiPitch: number, { count, first }: NoteLines): number =>
  (((midiPitch - first) % count) + count) % count
