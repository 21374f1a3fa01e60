/**
 * Audio at the engine's sample rate, in blocks that come when they are wanted and may go again. What is not there is
 * silent.
 */
export class AudioContent {
  readonly sampleRate: number
  readonly frames: number
  /** 1 or 2; further channels are left out. */
  readonly channels: number
  readonly blockFrames: number
  readonly blocks: (readonly Float32Array[] | undefined)[]

  constructor(sampleRate: number, channels: number, frames: number, blockFrames: number) {
    this.sampleRate = sampleRate
    this.frames = frames
    this.channels = Math.min(channels, 2)
    this.blockFrames = blockFrames
    this.blocks = new Array(Math.ceil(frames / blockFrames)).fill(undefined)
  }

  setBlock(index: number, channels: readonly Float32Array[]): void {
    if (index >= 0 && index < this.blocks.length && channels.length > 0) this.blocks[index] = channels
  }

  /** Whether everything from frame `start` on is there. */
  has(start: number, count: number): boolean {
    if (count <= 0) return true
    const { blockFrames, blocks } = this
    const last = Math.min(blocks.length - 1, Math.floor((start + count - 1) / blockFrames))
    for (let index = Math.max(0, Math.floor(start / blockFrames)); index <= last; index++)
      if (!blocks[index]) return false
    return true
  }

  /** Copies `count` samples from frame `start` on to index `at` of `into`, silence beyond both ends. */
  read(channel: number, start: number, count: number, into: Float32Array, at = 0): void {
    for (let done = 0; done < count; ) {
      const index = Math.floor((start + done) / this.blockFrames)
      const offset = start + done - index * this.blockFrames
      const frames = Math.min(count - done, this.blockFrames - offset)
      const samples = index >= 0 && index < this.blocks.length ? this.blocks[index]?.[channel] : undefined
      const present = samples ? Math.max(0, Math.min(frames, samples.length - offset)) : 0
      if (samples) copyRange(samples, offset, present, into, at + done)
      for (let i = at + done + present; i < at + done + frames; i++) into[i] = 0
      done += frames
    }
  }
}

function copyRange(from: Float32Array, start: number, count: number, into: Float32Array, at: number): void {
  for (let i = 0; i < count; i++) into[at + i] = from[start + i] as number
}
