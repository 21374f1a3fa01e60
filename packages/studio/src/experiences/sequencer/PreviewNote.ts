import type { NotePlaybackController } from '@quavella/acp/audio/notes/NotePlaybackController'
import type { Pitch } from '@quavella/qpitch/Pitch'
import { touchVelocity } from '../../creator/note_entry/touchVelocity.ts'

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

  start(pitch: Pitch): void {
    this.cut(this.noteId)
    this.noteId = this.playback.startNote(this.trackId, pitch.midiPitch, touchVelocity)
  }

  stop(): void {
    const { noteId } = this
    setTimeout(() => this.cut(noteId), leastLength)
  }

  private cut(noteId: number | undefined): void {
    if (noteId === undefined || noteId !== this.noteId) return
    this.noteId = undefined
    this.playback.stopNote(this.trackId, noteId)
  }
}
