import type { Controller } from '@quavella/freedux/Slice'
import { Logger } from '@quavella/qlogger/Logger'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { nextNoteId } from '@quavella/qproject/content/Note'
import { Subject } from 'rxjs'
import type { KorvaneAudioApi, StopType } from '../state/KorvaneAudioApi.ts'

const logger = new Logger('NotePlaybackController', { scope: 'ACP' })

/** A key that somebody presses; the velocity is from 0 to 1. */
export interface Touch {
  readonly trackId: string
  readonly midiPitch: number
  readonly velocity: number
}

/** Sounds notes on a track's instrument while the user plays. Nobody waits for the engine, and nobody hears of its errors. */
export class NotePlaybackController implements Controller {
  readonly touches = new Subject<Touch>()
  private readonly api: KorvaneAudioApi
  /** The track of each note that sounds, by note id. */
  private readonly activeNotes = new Map<number, string>()

  constructor(api: KorvaneAudioApi) {
    this.api = api
  }

  async init(): Promise<void> {}

  async dispose(): Promise<void> {}

  /** Gives the id to stop the note with. */
  startNote(trackId: string, midiPitch: number, velocity: number): number {
    const noteId = nextNoteId()
    this.activeNotes.set(noteId, trackId)
    this.api
      .startNote(new TrackChannelId(trackId), noteId, midiPitch, velocity)
      .catch((error) => logger.warn('AudioApi.startNote error: ', error))
    this.touches.next({ trackId, midiPitch, velocity })
    return noteId
  }

  stopNote(trackId: string, noteId: number, stopType: StopType = 'RELEASE'): void {
    this.activeNotes.delete(noteId)
    this.api
      .stopNote(new TrackChannelId(trackId), noteId, stopType)
      .catch((error) => logger.warn('AudioApi.stopNote error: ', error))
  }

  /** Cuts them off at once. */
  stopAllNotes(trackId: string): void {
    for (const [noteId, soundsOn] of this.activeNotes) {
      if (soundsOn === trackId) this.stopNote(trackId, noteId, 'ZIPPED')
    }
  }
}
