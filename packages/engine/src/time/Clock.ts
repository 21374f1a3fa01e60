/** Time as effects and instruments see it: one object for the life of their runtime, true for the block at hand. */
export interface Clock {
  readonly sampleRate: number
  readonly beatsPerSecond: number
  /** Project beat of the block's first frame. */
  readonly beat: number
  /** Whether `beat` moves on. */
  readonly playing: boolean
}
