/** Everything the engine says. */
export type FlatEvent =
  | CommandResult
  | TransportReport
  | TrackFailure
  | OutputReport
  | AudioStreamStartEvent
  | AudioStreamFrameEvent
  | AudioStreamStopEvent

export interface CommandResult {
  readonly type: 'CommandResult'
  readonly transaction: number
  /** Set when the command failed. */
  readonly error?: string
  readonly block?: RenderedBlock
}

export interface RenderedBlock {
  /** Left and right; empty when `done`. */
  readonly channels: readonly Float32Array[]
  readonly done: boolean
}

/** Sent when sound starts, at pauses, seeks and cycle jumps, and every other second while playing. Each play gets one. */
export interface TransportReport {
  readonly type: 'TransportReport'
  readonly runtime: number
  /** Seconds of the project. */
  readonly position: number
  readonly playing: boolean
  readonly buffering: boolean
  /** Second of the audio clock at which the sound of `position` leaves the engine. */
  readonly time: number
}

/** A track broke down while it played. It is silent until its next change. */
export interface TrackFailure {
  readonly type: 'TrackFailure'
  readonly runtime: number
  readonly track: number
  readonly error: string
}

/** A live engine has been silent for a second, or sounds again. At first it is silent. */
export interface OutputReport {
  readonly type: 'OutputReport'
  readonly silent: boolean
}

/** A take of one track. A jump of the transport ends it and starts the next. */
export interface AudioStreamStartEvent {
  readonly type: 'AudioStreamStartEvent'
  readonly runtime: number
  readonly track: number
  readonly sampleRate: number
}

export interface AudioStreamFrameEvent {
  readonly type: 'AudioStreamFrameEvent'
  readonly runtime: number
  readonly track: number
  /** Frame of the project that the engine rendered when the first of these samples came in. */
  readonly samplePosition: number
  readonly channels: readonly Float32Array[]
}

export interface AudioStreamStopEvent {
  readonly type: 'AudioStreamStopEvent'
  readonly runtime: number
  readonly track: number
}
