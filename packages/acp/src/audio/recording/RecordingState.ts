import { data } from '@quavella/qutils/data'
import { ValueData } from '../ValueData.ts'

export type RecordingStatus = 'idle' | 'recording' | 'processing'

/** The phase of the current take. */
export class RecordingState extends data<{
  status: RecordingStatus
  /** Second of the project at which the take began; none when idle. */
  position?: number | undefined
}>(ValueData) {
  static readonly empty = new RecordingState({ status: 'idle' })
}
