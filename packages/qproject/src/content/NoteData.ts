import { valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { Ancestor } from './Ancestor.ts'
import type { LoadableResource } from './LoadableResource.ts'
import type { Note } from './Note.ts'
import { NonLoadedNoteBlob, NoteBlob, type NoteChanges, StandInNoteBlob } from './NoteBlob.ts'
import type { Origin } from './Origin.ts'

interface Lineage {
  readonly ancestor?: Ancestor | undefined
  readonly origin?: Origin | undefined
}

/** A piece of note content. Every edit of its notes makes new content, which then has to be uploaded. */
export class NoteData
  extends valueData<
    {
      id: string
      /** Its name on the service, once uploaded. */
      serverId?: string | undefined
      blob: NoteBlob | NonLoadedNoteBlob
    } & Lineage
  >()
  implements LoadableResource
{
  static create(id: string, serverId?: string, notes: readonly Note[] = []): NoteData {
    return new NoteData({ id, serverId, blob: NoteBlob.of(notes) })
  }

  static unloaded(id: string, serverId?: string, ancestor?: Ancestor, origin?: Origin): NoteData {
    return new NoteData({ id, serverId, blob: NonLoadedNoteBlob.loading, ancestor, origin })
  }

  get notes(): readonly Note[] {
    return this.blob instanceof NoteBlob ? this.blob.notes : []
  }

  /** There are notes to show and to edit, if only others in their place. */
  get isLoaded(): boolean {
    return this.blob instanceof NoteBlob
  }

  get isLoading(): boolean {
    const { blob } = this.own
    return blob instanceof NonLoadedNoteBlob && !blob.failedLoading
  }

  get isDirty(): boolean {
    return this.serverId === undefined && this.own.isLoaded
  }

  /** Without what is shown in place of its notes. */
  get own(): this {
    return this.blob instanceof StandInNoteBlob ? this.copy({ blob: this.blob.own }) : this
  }

  /** The content that the notes here are of. */
  get shown(): NoteData {
    return this.blob instanceof StandInNoteBlob ? this.blob.shown : this
  }

  /** This content, while the notes of another one stand in for its own. */
  show(other: NoteData): this {
    return this.copy({ blob: new StandInNoteBlob(this.own.blob, other) })
  }

  /** This content in place of another, whose notes are there until its own have come. */
  after({ shown }: NoteData): NoteData {
    const isPlain = this.blob instanceof NonLoadedNoteBlob && !this.blob.stretched
    if (!isPlain || !this.isLoading || !shown.isLoaded) return this
    // People see already what others have merged.
    return shown.id === this.id ? this.copy({ blob: shown.blob }) : this.show(shown)
  }

  get isEmpty(): boolean {
    return this.notes.length === 0
  }

  /** The beat of the earliest note. */
  get startBeat(): number | undefined {
    return this.isEmpty ? undefined : this.notes.reduce((least, { beat }) => Math.min(least, beat), Infinity)
  }

  /** New content with these notes. What it was derived from holds only when it is given anew. */
  withNotes(notes: readonly Note[], lineage: Lineage = {}): NoteData {
    return new NoteData({ id: createUuid(), blob: NoteBlob.of(notes), ...lineage })
  }

  addAll(notes: readonly Note[]): NoteData {
    return this.withNotes([...this.notes, ...notes].sort((a, b) => a.compareTo(b)))
  }

  removeNotes(ids: ReadonlySet<number>): NoteData {
    return this.withNotes(this.notes.filter(({ id }) => !ids.has(id)))
  }

  /** The same data when nothing changes, or when the notes are not here. */
  modifyNotes(ids: ReadonlySet<number>, changes: NoteChanges, ancestor?: Ancestor): NoteData {
    if (!(this.blob instanceof NoteBlob)) return this
    const blob = this.blob.modifyNotes(ids, changes)
    return blob === this.blob ? this : this.withNotes(blob.notes, { ancestor })
  }

  /** Notes that are not here stay as they are: no content would be stored under a new id. */
  transpose(deltaPitch: number): NoteData {
    if (!this.isLoaded) return this
    const { notes } = this.modifyNotes(new Set(this.notes.map(({ id }) => id)), { deltaPitch })
    const chord = this.ancestor?.chord?.transpose(deltaPitch)
    return this.withNotes(notes, { ancestor: this.ancestor?.copy({ chord }), origin: this.origin })
  }

  /** New content under this id. Notes that are not here are stretched once they come. */
  stretch(ratio: number, id: string): NoteData {
    const { own } = this
    return new NoteData({
      id,
      blob:
        own.blob instanceof NoteBlob
          ? own.blob.stretch(ratio)
          : new NonLoadedNoteBlob({ failedLoading: false, stretched: { data: own, ratio } }),
    })
  }

  setServerId(serverId: string): NoteData {
    return serverId === this.serverId ? this : this.copy({ serverId })
  }

  /** The notes that begin between two beats, counted from the first. */
  copyNotes(from: number, to: number): Note[] {
    return this.notes
      .filter(({ beat }) => from <= beat && beat < to)
      .map((note) => note.copy({ beat: note.beat - from }))
  }

  /** What sounds between two beats, cut there and counted from the first. */
  clipNotes(from: number, to: number): Note[] {
    return this.notes.flatMap((note) => {
      const start = Math.max(note.beat, from)
      const end = Math.min(note.beat + note.length, to)
      return end > start ? [note.copy({ beat: start - from, length: end - start })] : []
    })
  }

  toJson(): JsonObject {
    return this.own.blob.toJson()
  }
}
