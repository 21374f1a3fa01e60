import type { Observable } from 'rxjs'

/** A live input of notes, such as a keyboard. All armed note tracks hear it. */
export interface NoteSource {
  readonly keyEventStream: Observable<KeyEvent>
}

export interface KeyEvent {
  /** From 0 to 127. */
  readonly midiPitch: number
  /** From 0 to 1; 0 when the key is let go. */
  readonly velocity: number
}
