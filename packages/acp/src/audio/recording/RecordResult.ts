import type { NoteTake } from '../notes/cutNoteTake.ts'
import type { RecordingCompletedEvent } from './RecordingEvent.ts'

/** What a take left on one track. */
export type RecordResult = RecordingCompletedEvent | NoteRecordResult

export interface NoteRecordResult extends NoteTake {
  readonly type: 'NoteRecordResult'
  readonly trackId: string
}
