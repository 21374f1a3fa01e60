import { valueData } from '@quavella/qutils/data'

type RecordingStatus = 'idle' | 'recording' | 'processing'

/** The phase of the current take. */
export class RecordingState extends valueData<{
  status: RecordingStatus
  /** Second of the project at which the take began; none when idle. */
  position?: number | undefined
}>() {
  static readonly empty = new RecordingState({ status: 'idle' })
}
