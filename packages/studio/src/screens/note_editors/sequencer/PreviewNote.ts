import type { NotePlaybackController } from '@quavella/acp/audio/notes/NotePlaybackController'
import type { Pitch } from '@quavella/qpitch/Pitch'
import { touchVelocity } from '../../../song/note_entry/touchVelocity.ts'

/** So short a touch would hardly be heard, in milliseconds. */
const leastLength = 100

/** Lets a pitch be heard while it is written. The next one takes its place. */
export class PreviewNote {
  private readonly playback: Pick<NotePlaybackController, 'startNote' | 'stopNote'>
  private readonly trackId: string
  private noteId: number | undefined

  constructor(playback: PreviewNote['playback'], trackId: string) {
    this.playback = playback
    this.trackId = trackId
  }

  /** Answers how to end it, which leaves a later one alone. */
  start(pitch: Pitch): () => void {
    this.cut(this.noteId)
    const noteId = this.playback.startNote(this.trackId, pitch.midiPitch, touchVelocity)
    this.noteId = noteId
    return () => void setTimeout(() => this.cut(noteId), leastLength)
  }

  private cut(noteId: number | undefined): void {
    if (noteId === undefined || noteId !== this.noteId) return
    this.noteId = undefined
    this.playback.stopNote(this.trackId, noteId)
  }
}
