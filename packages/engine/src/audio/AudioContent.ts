import { type Curve, isEnough, lightCurves } from './Curve.ts'

/** For each section it is known how much work it takes to play it at another speed. */
export const sectionFrames = 2048
const untried = 0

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
  /** For each section one more than the index of the light curve that is enough; 0 before it was tried. */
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

  /** The least work that is enough for a section; none when only the most is. */
  lightCurve(section: number): Curve | undefined {
    if (this.sections[section] === untried) this.tryCurves(section)
    return lightCurves[(this.sections[section] ?? untried) - 1]
  }

  private tryCurves(section: number): void {
    const start = section * sectionFrames
    const count = Math.min(sectionFrames, this.frames - start)
    const block = this.blockWith(start, count)
    if (!block) return
    const from = start % this.blockFrames
    let index = 0
    for (let channel = 0; channel < this.channels; channel++)
      while (
        index < lightCurves.length &&
        !isEnough(index, block[channel] as Float32Array, from, from + count)
      )
        index++
    this.sections[section] = index + 1
  }

  /** The block that has all frames from `start` on, if a single one does. */
  blockWith(start: number, count: number): readonly Float32Array[] | undefined {
    if (start < 0 || start >= this.frames) return undefined
    const block = this.blocks[Math.floor(start / this.blockFrames)]
    const offset = start % this.blockFrames
    return block && offset + count <= (block[0] as Float32Array).length ? block : undefined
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
