import type { AudioContent } from '../audio/AudioContent.ts'
import { Resampler } from '../audio/Resampler.ts'
import type { Loop, Sample } from './KeyMap.ts'

/** Seconds of the least blend at a loop's seam and of the least fade where a recording is cut off. */
const shortestFade = 0.0015
/** Frames that interpolation looks ahead. */
const margin = 16

const otherLeft = new Float32Array(128)
const otherRight = new Float32Array(128)
const resampler = new Resampler()

/** A recording on its way: from its offset to its end, or round its loop for ever. */
export class SampleStream {
  /** Frames of the recording for each sample. */
  speed = 1
  private content: AudioContent | undefined
  private position = 0
  private begin = 0
  private end = 0
  private fadeInEnd = 0
  private fadeOutStart = 0
  private loopEnd = 0
  private loopFrames = 0
  private blendFrames = 0
  private evenPower = false

  start(sample: Sample, content: AudioContent): void {
    const { sampleRate, frames } = content
    this.content = content
    this.begin = sample.offset * sampleRate
    this.position = this.begin
    const cut = sample.duration > 0 ? (sample.offset + sample.duration) * sampleRate : frames
    this.end = Math.min(cut, frames)
    const fadeIn = Math.max(sample.fadeIn, sample.offset > 0 ? shortestFade : 0)
    this.fadeInEnd = this.begin + fadeIn * sampleRate
    this.fadeOutStart = this.end - Math.max(sample.fadeOut, shortestFade) * sampleRate
    this.loopFrames = 0
    if (sample.loop && !sample.oneShot) this.prepareLoop(sample.loop, content)
  }

  get looping(): boolean {
    return this.loopFrames > 0
  }

  get ended(): boolean {
    return !this.content || (!this.looping && this.position >= this.end)
  }

  stop(): void {
    this.content = undefined
  }

  /** Fills the first `count` samples; behind the end they are silent. */
  read(left: Float32Array, right: Float32Array, count: number): void {
    const { speed } = this
    for (let done = 0; done < count; ) {
      if (this.ended) {
        left.fill(0, done, count)
        right.fill(0, done, count)
        return
      }
      const blendStart = this.loopEnd - this.blendFrames
      const blends = this.looping && this.position >= blendStart
      const border = !this.looping ? this.end : blends ? this.loopEnd : blendStart
      const part = Math.min(count - done, Math.ceil((border - this.position) / speed))
      resampler.read(this.content as AudioContent, this.position, speed, part, left, right, done)
      if (blends) this.blend(left, right, done, part)
      this.fade(left, right, done, part)
      done += part
      this.position += part * speed
      this.wrap()
    }
  }

  private wrap(): void {
    const { position, loopEnd, loopFrames } = this
    if (this.looping && position >= loopEnd)
      this.position = loopEnd - loopFrames + ((position - loopEnd) % loopFrames)
  }

  private prepareLoop({ start, end, crossfade, evenPower }: Loop, content: AudioContent): void {
    const { sampleRate, frames } = content
    const last = end > 0 ? Math.min(end * sampleRate, frames) : frames
    const first = Math.max(0, start * sampleRate)
    const length = last - first
    if (length < margin) return
    // The same loop a little earlier needs no sound from behind the recording's end.
    const earlier = Math.min(first, Math.max(0, last + margin - frames))
    const shortest = Math.min(shortestFade * sampleRate, length / 4)
    this.loopFrames = length
    this.loopEnd = last - earlier
    this.blendFrames = Math.max(shortest, Math.min(crossfade * sampleRate, first - earlier, length))
    this.evenPower = evenPower
    this.wrap()
  }

  /** Blends into what leads up to the loop's start. */
  private blend(left: Float32Array, right: Float32Array, at: number, count: number): void {
    const { position, speed, blendFrames, evenPower } = this
    const from = position - this.loopFrames
    resampler.read(this.content as AudioContent, from, speed, count, otherLeft, otherRight, 0)
    for (let i = 0; i < count; i++) {
      const left1 = left[at + i] as number
      const right1 = right[at + i] as number
      const share = Math.min(1, 1 - (this.loopEnd - position - i * speed) / blendFrames)
      const stays = evenPower ? Math.cos((share * Math.PI) / 2) : 1 - share
      const comes = evenPower ? Math.sin((share * Math.PI) / 2) : share
      left[at + i] = left1 * stays + (otherLeft[i] as number) * comes
      right[at + i] = right1 * stays + (otherRight[i] as number) * comes
    }
  }

  private fade(left: Float32Array, right: Float32Array, at: number, count: number): void {
    const { position, speed, begin, fadeInEnd, fadeOutStart, end } = this
    const last = position + count * speed
    const fadesOut = !this.looping && last > fadeOutStart
    if (position >= fadeInEnd && !fadesOut) return
    for (let i = 0; i < count; i++) {
      const place = position + i * speed
      const rise = place < fadeInEnd ? (place - begin) / (fadeInEnd - begin) : 1
      const fall = fadesOut && place > fadeOutStart ? Math.max(0, (end - place) / (end - fadeOutStart)) : 1
      left[at + i] = (left[at + i] as number) * rise * fall
      right[at + i] = (right[at + i] as number) * rise * fall
    }
  }
}
