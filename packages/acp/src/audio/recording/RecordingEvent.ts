import type { AudioData } from '@quavella/qproject/content/AudioData'

/** What the screens see of a take. */
export type RecordingEvent = RecordingStartedEvent | RecordingFrameEvent | RecordingCompletedEvent

interface OfTrack {
  readonly trackId: string
}

interface RecordingStartedEvent extends OfTrack {
  readonly type: 'RecordingStartedEvent'
  readonly sampleRate: number
}

export interface RecordingFrameEvent extends OfTrack {
  readonly type: 'RecordingFrameEvent'
  /** Place of the first sample on the project's time line, in samples from 0 seconds. */
  readonly samplePosition: number
  /** One array for each channel. */
  readonly channels: readonly Float32Array[]
}

export interface RecordingCompletedEvent extends OfTrack {
  readonly type: 'RecordingCompletedEvent'
  /** The take as it came in: the latency of the live audio bindings is still at its start. */
  readonly audioData: AudioData
  /** Second of the project. */
  readonly startPosition: number
  /** In seconds. */
  readonly length: number
}
