import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'

/**
 * How far a take has come. Whoever looks after it goes on from there, also after the page has ended: with `bringHome`,
 * when its song is open.
 *
 * | stage   | what it means                                       | on the device                      | who moves it on     |
 * | ------- | --------------------------------------------------- | ---------------------------------- | ------------------- |
 * | sung    | it grows, or its page has ended in the midst of it  | all but its last second            | the singer, by "stop" |
 * | kept    | it has ended                                        | all of it                          | `bringHome`         |
 * | placed  | it is in its song, as far as this device knows      | also among the files of the song   | `JournalUploader`   |
 * | known   | the service has that edit, and nobody sings over it | the same                           | `UserAudio`         |
 * | settled | the service has its audio, or nobody can redo it    | only what the song keeps of it     | nobody              |
 *
 * When its song is gone before it has settled, it is an idea: all of it is on the device, and it has no stage.
 */
export const stages = ['sung', 'kept', 'placed', 'known'] as const
export type Stage = (typeof stages)[number]

/** Where a take belongs. */
export interface TakePlace {
  /** None for an idea, which gets a track of its own. */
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

/** What was sung. */
export interface Take extends TakePlace {
  readonly blob: BufferAudioBlob
  /** What its singer has called it already. */
  readonly name?: string | undefined
}
