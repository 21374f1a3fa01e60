import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'

/** Where a take belongs. */
export interface TakePlace {
  readonly trackId: string
  /** Second of the project at which its first sample came in. */
  readonly startPosition: number
  /** The beat that was there then: somebody may change the tempo while others sing. Old takes don't tell. */
  readonly startBeat?: number | undefined
  /** The regions that its track had then: it takes their place, but never that of what others sing meanwhile. */
  readonly before?: readonly string[] | undefined
  /** In seconds: by so much the sound came in later than it was sung. */
  readonly latency: number
}

export interface Take extends TakePlace {
  /** Also that of its audio in the project. */
  readonly id: string
  readonly blob: BufferAudioBlob
  /** What its singer has called it already. */
  readonly name?: string | undefined
  /** It is in its project already, but the service may not have heard of that. */
  readonly isPlaced?: boolean
}
