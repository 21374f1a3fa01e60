import type { FlatAudioRegion } from '@quavella/korvane_flat/FlatProject'
import type { AudioContent } from '../audio/AudioContent.ts'
import type { AudioContents } from '../audio/AudioContents.ts'
import type { Timeline } from '../time/Timeline.ts'
import { fade, rounded } from './fade.ts'
import type { RegionSound } from './RegionSound.ts'

/** Seconds over which sound begins or ends that the user cut in its middle. */
const cutIn = 0.0015
const cutOut = 0.003
/** Seconds over which sound takes over from what played before a jump or an edit. */
export const takeOver = 0.005

/**
 * The sound of a region follows from the position alone: nothing is started or stopped, so no edit elsewhere can
 * disturb it. Only jumps need memory: what played before fades out while the new place fades in.
 */
export class AudioRegionPlayer {
  readonly region: FlatAudioRegion
  readonly timeline: Timeline
  /** First frame, and the one behind the last. */
  readonly start: number
  readonly end: number
  /** The region next to this one goes on with the same sound, as after a split: the cut is not faded. */
  continuesBefore = false
  continuesAfter = false
  private readonly contents: AudioContents
  private readonly exactStart: number
  private readonly passFrames: number
  private readonly fadeInFrames: number
  private readonly fadeOutFrames: number
  private readonly takeOverFrames: number
  private joinedAt = Number.NEGATIVE_INFINITY
  /** Some of its sound did not come in time. */
  private late = false
  private leftAt = 0
  private leftFrames = 0

  constructor(region: FlatAudioRegion, timeline: Timeline, contents: AudioContents) {
    this.region = region
    this.timeline = timeline
    this.contents = contents
    this.exactStart = timeline.frameAt(region.startBeat)
    this.start = Math.round(this.exactStart)
    this.end = Math.round(timeline.frameAt(region.startBeat + region.length))
    this.passFrames = (region.dataEnd - region.dataStart) * timeline.sampleRate
    this.fadeInFrames = region.fadeInBeats * timeline.framesPerBeat
    this.fadeOutFrames = region.fadeOutBeats * timeline.framesPerBeat
    this.takeOverFrames = Math.round(takeOver * timeline.sampleRate)
  }

  /** Whether `after` plays on where this one ends. */
  goesOnIn(after: AudioRegionPlayer): boolean {
    if (this.end !== after.start || this.region.audio !== after.region.audio) return false
    const { sampleRate } = this.timeline
    const lastPass = this.passStart(this.passAt(this.end - 1))
    const next = this.region.dataStart + (this.end - lastPass) / sampleRate
    return Math.abs(next - after.region.dataStart) * sampleRate < 2
  }

  /** Playback goes on at `frame` after a jump or an edit, fading in what is already under way. */
  join(frame: number): void {
    this.joinedAt = frame > this.start && frame < this.end ? frame : Number.NEGATIVE_INFINITY
  }

  /** Playback goes on at full level. */
  joinFaded(): void {
    this.joinedAt = Number.NEGATIVE_INFINITY
  }

  /** Playback left the region at `frame`: what would have come next fades out. */
  leave(frame: number): void {
    if (frame <= this.start || frame >= this.end) return
    // What had not come in fully goes out from where it stands.
    const sinceJoined = frame - this.joinedAt
    this.leftAt = frame
    this.leftFrames = sinceJoined >= 0 ? Math.min(sinceJoined, this.takeOverFrames) : this.takeOverFrames
  }

  /** Another player that fades out in this one's place, so that this one can leave again. */
  splitOff(): AudioRegionPlayer {
    const other = new AudioRegionPlayer(this.region, this.timeline, this.contents)
    other.leftAt = this.leftAt
    other.leftFrames = this.leftFrames
    this.leftFrames = 0
    return other
  }

  get fadingOut(): boolean {
    return this.leftFrames > 0
  }

  /** Orders the audio of frames `position` to `position + frames`. */
  want(position: number, frames: number): void {
    const from = Math.max(position, this.start)
    const to = Math.min(position + frames, this.end)
    const { audio, dataStart, dataEnd } = this.region
    if (from >= to || this.passFrames < 1) return
    const { sampleRate } = this.timeline
    const pass = this.passStart(this.passAt(from))
    const first = this.sourceAt(from, pass)
    if (this.passAt(to - 1) === this.passAt(from)) this.contents.want(audio, first, first + to - from)
    else {
      const start = dataStart * sampleRate
      const end = dataEnd * sampleRate
      this.contents.want(audio, first, end)
      this.contents.want(audio, start, Math.min(start + frames, end))
    }
  }

  /** Adds frames `position` to `position + frames` to the output. What comes late fades in. */
  play(sound: RegionSound, position: number, frames: number): void {
    const from = Math.max(position, this.start)
    const to = Math.min(position + frames, this.end)
    if (from >= to) return
    const wasLate = this.late
    this.late = false
    if (!this.prepare(sound, from, to - from) || this.late) return
    if (wasLate) this.joinedAt = from
    const sinceJoined = from - this.joinedAt
    if (sinceJoined >= 0 && sinceJoined < this.takeOverFrames)
      fade(
        sound.left,
        sound.right,
        0,
        to - from,
        sinceJoined / this.takeOverFrames,
        1 / this.takeOverFrames,
        rounded,
      )
    // Whoever comes by here again has not just joined.
    else if (sinceJoined > 0) this.joinFaded()
    sound.add(from - position, to - from)
  }

  /** Adds what is still fading out. */
  playOut(sound: RegionSound, frames: number): void {
    const count = Math.min(frames, this.leftFrames, this.end - this.leftAt)
    if (count > 0 && this.prepare(sound, this.leftAt, count)) {
      fade(
        sound.left,
        sound.right,
        0,
        count,
        this.leftFrames / this.takeOverFrames,
        -1 / this.takeOverFrames,
        rounded,
      )
      sound.add(0, count)
    }
    this.leftAt += frames
    this.leftFrames = Math.max(0, this.leftFrames - frames)
  }

  /** Writes the region's own sound, fades included; false when there is none. */
  private prepare(sound: RegionSound, position: number, frames: number): boolean {
    const content = this.contents.get(this.region.audio)
    if (!content || this.passFrames < 1) return false
    const { left, right } = sound
    for (let done = 0; done < frames; ) {
      const at = position + done
      const pass = this.passAt(at)
      const passStart = this.passStart(pass)
      const passEnd = Math.min(this.passStart(pass + 1), this.end)
      // So far from its start that passes can't be told apart, it still gets on.
      const count = Math.min(frames - done, Math.max(passEnd - at, 1))
      const source = this.sourceAt(at, passStart)
      if (!content.has(source, count)) this.late = true
      content.read(0, source, count, left, done)
      content.read(content.channels - 1, source, count, right, done)
      this.fadeCuts(content, sound, passStart, passEnd, at, done, done + count)
      done += count
    }
    const untilEnd = this.end - position
    if (position - this.start < this.fadeInFrames)
      fade(left, right, 0, frames, (position - this.start) / this.fadeInFrames, 1 / this.fadeInFrames)
    if (untilEnd - frames < this.fadeOutFrames)
      fade(left, right, 0, frames, untilEnd / this.fadeOutFrames, -1 / this.fadeOutFrames)
    return true
  }

  private fadeCuts(
    content: AudioContent,
    { left, right }: RegionSound,
    passStart: number,
    passEnd: number,
    at: number,
    from: number,
    to: number,
  ): void {
    const { sampleRate } = this.timeline
    const inFrames = cutIn * sampleRate
    const outFrames = cutOut * sampleRate
    const startsCut = this.region.dataStart > 0 && !(passStart === this.start && this.continuesBefore)
    if (startsCut && at - passStart < inFrames)
      fade(left, right, from, to, (at - passStart) / inFrames, 1 / inFrames, rounded)
    if (passEnd - (at + to - from) >= outFrames || (passEnd === this.end && this.continuesAfter)) return
    const endsCut = this.sourceAt(passEnd, passStart) < content.frames - 2
    if (endsCut) fade(left, right, from, to, (passEnd - at) / outFrames, -1 / outFrames, rounded)
  }

  private passAt(frame: number): number {
    const pass = Math.max(0, Math.floor((frame - this.exactStart) / this.passFrames))
    if (pass > 0 && this.passStart(pass) > frame) return pass - 1
    return this.passStart(pass + 1) <= frame ? pass + 1 : pass
  }

  private passStart(pass: number): number {
    return Math.round(this.exactStart + pass * this.passFrames)
  }

  /** Its window begins on a whole frame of the audio, which is played sample by sample. */
  private sourceAt(frame: number, passStart: number): number {
    return Math.round(this.region.dataStart * this.timeline.sampleRate) + frame - passStart
  }
}
