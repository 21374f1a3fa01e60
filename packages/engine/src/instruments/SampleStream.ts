import type { AudioContent } from '../audio/AudioContent.ts'
import type { AudioContents } from '../audio/AudioContents.ts'
import { resample } from '../audio/resample.ts'
import { kernelSamples } from '../kernels/kernels.ts'
import type { Loop, Sample } from './KeyMap.ts'

/** Seconds of the least blend at a loop's seam and of the least fade where a recording is cut off. */
const shortestFade = 0.0015
/** What is left of a loop's level when it has died away. */
const diedAway = 0.001
/** Frames that interpolation looks ahead. */
const margin = 16
/** The same to both sides, at the highest speed. */
const reach = 256

const otherLeft = kernelSamples()
const otherRight = kernelSamples()

/** Frames of the recording. */
interface Span {
  from: number
  to: number
}

/** A recording on its way: from its offset to its end, or round its loop, for ever or until that has died away. */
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
  /** Frames since the loop's first start, and how many it takes to die away; 0 for never. */
  private looped = 0
  private fallFrames = 0
  private blendFrames = 0
  private evenPower = false
  /** Where the next samples come from, as `lookAhead` found it last. */
  private readonly ahead: Span = { from: 0, to: 0 }
  /** The same behind the seam of a loop; empty before that comes near. */
  private readonly round: Span = { from: 0, to: 0 }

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
    this.fallFrames = sample.fadeOut * sampleRate
    if (sample.loop && !sample.oneShot) this.prepareLoop(sample.loop, content)
  }

  get looping(): boolean {
    return this.loopFrames > 0
  }

  get ended(): boolean {
    if (!this.content) return true
    if (this.looping) return this.fallFrames > 0 && this.looped >= this.fallFrames
    return this.position >= this.end
  }

  stop(): void {
    this.content = undefined
  }

  /** Orders what the next `count` samples are made of. `audio` is the number of the recording. */
  want(contents: AudioContents, audio: number, count: number): void {
    const { ahead, round } = this
    this.lookAhead(count)
    contents.want(audio, ahead.from, ahead.to)
    if (round.to > round.from) contents.want(audio, round.from, round.to)
  }

  /** Whether all is here that the next `count` samples are made of. */
  isReady(count: number): boolean {
    const { content, ahead, round } = this
    if (!content) return true
    this.lookAhead(count)
    return content.has(ahead.from, ahead.to - ahead.from) && content.has(round.from, round.to - round.from)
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
      resample(this.content as AudioContent, this.position, speed, part, left, right, done)
      if (blends) this.blend(left, right, done, part)
      this.fade(left, right, done, part)
      if (this.looping && this.fallFrames > 0) this.fall(left, right, done, part)
      done += part
      this.position += part * speed
      this.looped += part * speed
      this.wrap()
    }
  }

  private wrap(): void {
    const { position, loopEnd, loopFrames } = this
    if (this.looping && position >= loopEnd)
      this.position = loopEnd - loopFrames + ((position - loopEnd) % loopFrames)
  }

  private lookAhead(count: number): void {
    const { position, loopEnd, loopFrames, ahead, round } = this
    const to = position + count * this.speed
    ahead.from = position - reach
    ahead.to = Math.min(to, this.looping ? loopEnd : this.end) + reach
    const blendStart = loopEnd - this.blendFrames
    const goesRound = this.looping && to > blendStart
    round.from = goesRound ? blendStart - loopFrames - reach : 0
    round.to = goesRound ? Math.min(to - loopFrames, loopEnd) + reach : 0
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
    this.looped = this.position - this.loopEnd + length
    this.wrap()
  }

  /** Blends into what leads up to the loop's start. */
  private blend(left: Float32Array, right: Float32Array, at: number, count: number): void {
    const { position, speed, blendFrames, evenPower } = this
    const from = position - this.loopFrames
    resample(this.content as AudioContent, from, speed, count, otherLeft, otherRight, 0)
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

  /** Lets the loop die away evenly, as a string does. */
  private fall(left: Float32Array, right: Float32Array, at: number, count: number): void {
    const factor = diedAway ** (this.speed / this.fallFrames)
    let level = diedAway ** (this.looped / this.fallFrames)
    for (let i = at; i < at + count; i++) {
      const heard = Math.min(level, 1)
      left[i] = (left[i] as number) * heard
      right[i] = (right[i] as number) * heard
      level *= factor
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
