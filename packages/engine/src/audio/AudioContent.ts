/** Of each section it is known whether it has high tones. */
export const sectionFrames = 2048
/** Frames on either side of a section that count too. */
const margin = 16
const section = new Float32Array(sectionFrames + 2 * margin)
const [unknown, dull, bright] = [0, 1, 2]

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
  private readonly sections: Uint8Array

  constructor(sampleRate: number, channels: number, frames: number, blockFrames: number) {
    this.sampleRate = sampleRate
    this.frames = frames
    this.channels = Math.min(channels, 2)
    this.blockFrames = blockFrames
    this.blocks = new Array(Math.ceil(frames / blockFrames)).fill(undefined)
    this.sections = new Uint8Array(Math.ceil(frames / sectionFrames))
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

  /** Whether there is next to nothing above 10 kHz, at a rate of 48 kHz. */
  isDull(index: number): boolean {
    if (this.sections[index] === unknown) {
      const start = index * sectionFrames - margin
      if (!this.has(start, section.length)) return false
      let isDull = true
      for (let channel = 0; channel < this.channels && isDull; channel++) {
        this.read(channel, start, section.length, section)
        isDull = hasNoHighTones(section)
      }
      this.sections[index] = isDull ? dull : bright
    }
    return this.sections[index] === dull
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

function hasNoHighTones(samples: Float32Array): boolean {
  let all = 0
  let high = 0
  // The sixth difference leaves little of what is low. Every seventh one reaches every sample.
  for (let i = 6; i < samples.length; i += 7) {
    const middle = samples[i - 3] as number
    high += Math.abs(
      (samples[i - 6] as number) +
        (samples[i] as number) -
        6 * ((samples[i - 5] as number) + (samples[i - 1] as number)) +
        15 * ((samples[i - 4] as number) + (samples[i - 2] as number)) -
        20 * middle,
    )
    all += Math.abs(middle)
  }
  return high <= 0.01 * all
}
