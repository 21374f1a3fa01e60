import type { Observable } from 'rxjs'
import type { FindKeysInReach } from '../audio/notes/KeysInReach.ts'
import type { Touch } from '../audio/notes/NotePlaybackController.ts'

/** What somebody plays by hand, and wants to hear before anything else. */
export interface Hands {
  readonly findKeysInReach: FindKeysInReach
  readonly touches: Observable<Touch>
}
