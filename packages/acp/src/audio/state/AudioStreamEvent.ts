/** What the engine tells of a track that it records. Every frame of one stream has the same number of channels. */
export type AudioStreamEvent = AudioStreamStartEvent | AudioStreamFrameEvent | AudioStreamStopEvent

interface OfTrack {
  /** The recorded track. */
  readonly id: string
}

export interface AudioStreamStartEvent extends OfTrack {
  readonly type: 'AudioStreamStartEvent'
  readonly sampleRate: number
}

export interface AudioStreamFrameEvent extends OfTrack {
  readonly type: 'AudioStreamFrameEvent'
  /** Place of the first sample on the project's time line, in samples from 0 seconds. */
  readonly samplePosition: number
  /** One array for each channel. */
  readonly channels: readonly Float32Array[]
}

interface AudioStreamStopEvent extends OfTrack {
  readonly type: 'AudioStreamStopEvent'
}
