/**
 * What an engine is given of audio, at its own sample rate. All its runtimes share it, and regions and samples may name
 * it before it is announced. Nothing of this is answered.
 */
export type AudioSupply = { readonly audio: number } & (
  | {
      readonly type: 'AudioAnnounce'
      readonly channels: number
      readonly frames: number
      /** Frames of every block but the last. */
      readonly blockFrames: number
    }
  /** Block `index` begins at frame `index` x `blockFrames`. Hand the arrays over, don't copy them. */
  | { readonly type: 'AudioBlock'; readonly index: number; readonly channels: readonly Float32Array[] }
  | { readonly type: 'AudioRelease' }
)

/** The engine will soon play these blocks, the first ones first. It asks once for each. */
export interface AudioWanted {
  readonly type: 'AudioWanted'
  readonly blocks: readonly { readonly audio: number; readonly index: number }[]
  /** Arrays of blocks that have gone, to be filled anew. */
  readonly spare: readonly Float32Array[]
}
