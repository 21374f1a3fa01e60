import type { Note } from '@quavella/qproject/content/Note'
import type { NoteData } from '@quavella/qproject/content/NoteData'

/** Notes by beat and pitch. Of several at one place each has a key of its own. */
type Cells = ReadonlyMap<string, Note>

/** What somebody writes is compared with what lay there, time and again. */
const known = new WeakMap<readonly Note[], Cells>()

function cellsOf({ notes }: NoteData): Cells {
  const present = known.get(notes)
  if (present) return present
  const cells = new Map<string, Note>()
  known.set(notes, cells)
  for (const note of notes) {
    const place = `${note.beat} ${note.pitch.midiPitch}`
    let key = place
    for (let count = 2; cells.has(key); count++) key = `${place} ${count}`
    cells.set(key, note)
  }
  return cells
}

/** As others read them: stored notes are rounded. */
const areSame = (a: Note | undefined, b: Note | undefined): boolean => a === b || a?.toJson() === b?.toJson()

const areAllSame = (a: Cells, b: Cells): boolean =>
  a.size === b.size && [...a].every(([key, note]) => areSame(note, b.get(key)))

/** Notes that changed, and others to which the same is to happen. */
interface Change {
  readonly from: NoteData
  readonly to: NoteData
  readonly onto: NoteData
}

/**
 * Adds to `onto` what the change added, but for some notes, removes what it removed and changes what it changed. When
 * the outcome has the notes of `preferred`, it is that, and `onto` when nothing changes.
 */
export function carryNotes(
  { from, to, onto }: Change,
  preferred: NoteData,
  without: readonly Note[] = [],
): NoteData {
  const [old, wanted] = [from, to].map(cellsOf) as [Cells, Cells]
  const carried = new Map(cellsOf(onto))
  for (const key of new Set([...old.keys(), ...wanted.keys()])) {
    const note = wanted.get(key)
    if (areSame(note, old.get(key))) continue
    if (!note) carried.delete(key)
    else if (!without.includes(note)) carried.set(key, note)
  }
  if (areAllSame(carried, cellsOf(preferred))) return preferred
  if (areAllSame(carried, cellsOf(onto))) return onto
  return onto.withNotes([...carried.values()].sort((a, b) => a.compareTo(b)))
}

/** The notes that a change brings to where they are not. */
export function findNews({ from, to, onto }: Change): readonly Note[] {
  const others = [from, onto].map(cellsOf)
  const isNew = ([key, note]: [string, Note]) => others.every((cells) => !areSame(note, cells.get(key)))
  return [...cellsOf(to)].filter(isNew).map(([, note]) => note)
}

export const hasNote = (data: NoteData, note: Note): boolean =>
  data.notes.some((other) => other.beat === note.beat && areSame(other, note))
