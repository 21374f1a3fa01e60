import { Pitch } from '@quavella/qpitch/Pitch'
import { integer, list, text } from '@quavella/qutils/codecs'
import { valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'
import { TrackType } from '../TrackType.ts'
import { Note } from './Note.ts'
import type { NoteData } from './NoteData.ts'

const currentVersion = 3

/** The drum sounds of the first version, by the pitch that has their place now. */
const oldDrums = {
  C1: 'B1 C2 C4 C5',
  Db1: 'Db2 Eb2 E2 Db4 Db5',
  D1: 'D2 D4 D5',
  F1: 'F2 G2 G4 G5',
  A1: 'A2 B2 A4 A5',
  C2: 'C3 D3 B4 B5',
  Gb1: 'Gb2 E4 E5',
  Ab1: 'Ab2 Eb4 Eb5',
  Bb1: 'Bb2 F4 F5',
  Db2: 'Db3 E3 G3 A3 Bb4 Bb5',
  Eb2: 'Eb3 B3 Gb4 Gb5',
  F2: 'F3 Ab4 Ab5',
}
const newDrums = new Map(
  Object.entries(oldDrums).flatMap(([pitch, old]) =>
    old.split(' ').map((name) => [Pitch.getByName(name), Pitch.getByName(pitch)]),
  ),
)
const moveDrum = (pitch: Pitch) => newDrums.get(pitch.getNaturalOrFlatTwin()) ?? pitch

export interface NoteChanges {
  readonly deltaPitch?: number
  readonly length?: number
}

/** Stored notes, in their stored order, with the version of their format. */
export class NoteBlob extends valueData<{ notes: readonly Note[]; v: number }>() {
  static of(notes: readonly Note[]): NoteBlob {
    return new NoteBlob({ notes, v: currentVersion })
  }

  static fromJson(json: JsonObject): NoteBlob {
    return new NoteBlob({ notes: list(text).read(json.data).map(Note.fromJson), v: integer.read(json.v) })
  }

  toJson(): JsonObject {
    return { v: this.v, data: this.notes.map((note) => note.toJson()) }
  }

  /** Brings older notes to the present pitches, which depend on the kind of track that plays them. */
  shiftForTrackType(type: TrackType): NoteBlob {
    if (this.v === currentVersion) return this
    if (this.v === 1 && type === TrackType.drums) return this.movePitches(moveDrum)
    if (this.v <= 2 && type !== TrackType.drums) return this.movePitches((pitch) => pitch.transpose(-12))
    return NoteBlob.of(this.notes)
  }

  stretch(ratio: number): NoteBlob {
    return this.copy({
      notes: this.notes.map((note) => note.copy({ beat: note.beat * ratio, length: note.length * ratio })),
    })
  }

  private movePitches(move: (pitch: Pitch) => Pitch): NoteBlob {
    return NoteBlob.of(this.notes.map((note) => note.copy({ pitch: move(note.pitch) })))
  }

  /** The same blob when nothing changes; a note that would leave the range of pitches keeps its own. */
  modifyNotes(ids: ReadonlySet<number>, changes: NoteChanges): NoteBlob {
    const notes = this.notes.map((note) => (ids.has(note.id) ? modifyNote(note, changes) : note))
    return notes.every((note, index) => note === this.notes[index]) ? this : NoteBlob.of(notes)
  }
}

function modifyNote(note: Note, { deltaPitch = 0, length = note.length }: NoteChanges): Note {
  const changed = note.copy({ length, pitch: transposeWithinRange(note.pitch, deltaPitch) })
  return changed.equals(note) ? note : changed
}

function transposeWithinRange(pitch: Pitch, semitones: number): Pitch {
  try {
    return pitch.transpose(semitones)
  } catch {
    return pitch
  }
}

/** Notes that are still to come, or that could not be had. */
export class NonLoadedNoteBlob extends valueData<{
  failedLoading: boolean
  /** Other notes that these are made of, so many times as long. */
  stretched?: { readonly data: NoteData; readonly ratio: number }
}>() {
  static readonly loading = new NonLoadedNoteBlob({ failedLoading: false })

  toJson(): JsonObject {
    return { data: null }
  }
}

/**
 * Other notes that are shown in place of a content's own: what a region had before, until its own have come, or what it
 * will have once those of several people are merged.
 */
export class StandInNoteBlob extends NoteBlob {
  readonly own: NoteBlob | NonLoadedNoteBlob
  readonly shown: NoteData

  constructor(own: NoteBlob | NonLoadedNoteBlob, shown: NoteData) {
    super({ notes: shown.notes, v: currentVersion })
    this.own = own
    this.shown = shown
  }
}
