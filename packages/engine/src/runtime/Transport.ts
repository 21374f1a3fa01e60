import { takeOver } from '../players/AudioRegionPlayer.ts'
import type { Timeline } from '../time/Timeline.ts'

/** One stretch of a block in which time runs evenly or stands. */
export interface Stretch {
  frames: number
  /** Project frame at its start. */
  position: number
  playing: boolean
  /** Frames from its start to the cycle's end, where playback goes on `cycleFrames` earlier. */
  untilJump: number
  cycleFrames: number
  /** Whether the cycle's end comes expected, so that its start can take over smoothly. */
  fades: boolean
}

/** Where a runtime is, and how it gets on through each block. */
export class Transport {
  playing = false
  /** The block at hand. Only the first `stretchCount` count. */
  readonly stretches: readonly Stretch[] = Array.from({ length: 4 }, () => ({
    frames: 0,
    position: 0,
    playing: false,
    untilJump: 0,
    cycleFrames: 0,
    fades: false,
  }))
  stretchCount = 0
  private nextFrame = 0
  private cycleBeats: readonly [start: number, end: number] | undefined
  private cycleStart = 0
  private cycleEnd = Number.POSITIVE_INFINITY
  private fadeFrames = 0
  private fades = false

  /** The project frame that plays next. */
  get position(): number {
    return this.nextFrame
  }

  seek(frame: number): void {
    this.nextFrame = frame
    this.fades = false
  }

  setCycle(beats: readonly [start: number, end: number] | undefined, timeline: Timeline): void {
    this.cycleBeats = beats
    this.setTimeline(timeline)
  }

  /** A cycle of a few milliseconds is none. */
  setTimeline(timeline: Timeline): void {
    const [start, end] = this.cycleBeats ?? [0, Number.POSITIVE_INFINITY]
    this.fades = false
    this.fadeFrames = takeOver * timeline.sampleRate
    this.cycleStart = Math.max(0, Math.round(timeline.frameAt(start)))
    this.cycleEnd = Math.round(timeline.frameAt(end))
    if (this.cycleEnd - this.cycleStart < 2 * this.fadeFrames) this.cycleEnd = Number.POSITIVE_INFINITY
  }

  /** Calls `visit` for what comes next: so many frames, which a cycle may divide. */
  lookAhead(frames: number, visit: (position: number, frames: number) => void): void {
    const untilEnd = this.cycleEnd - this.nextFrame
    const beforeJump = untilEnd > 0 ? Math.min(frames, untilEnd) : frames
    visit(this.nextFrame, beforeJump)
    if (beforeJump === frames) return
    // What leads up to the start is heard too, as it takes over.
    const start = this.cycleStart - this.fadeFrames
    visit(start, Math.min(frames - beforeJump, this.cycleEnd - start) + this.fadeFrames)
  }

  /** Moves on by a block. The cycle jumps back only when its end is reached from before it. */
  advance(frames: number): void {
    this.stretchCount = 0
    for (let left = frames; left > 0; ) {
      const stretch = this.stretches[this.stretchCount++] as Stretch
      const untilEnd = this.cycleEnd - this.nextFrame
      this.fades = this.playing && (this.fades || untilEnd >= this.fadeFrames)
      stretch.position = this.nextFrame
      stretch.playing = this.playing
      stretch.untilJump = untilEnd > 0 ? untilEnd : Number.POSITIVE_INFINITY
      stretch.cycleFrames = this.cycleEnd - this.cycleStart
      stretch.fades = this.fades
      // A real number here would make every call that passes it on allocate.
      stretch.frames = this.playing && untilEnd > 0 && untilEnd < left ? untilEnd | 0 : left
      left -= stretch.frames
      if (!this.playing) continue
      this.nextFrame += stretch.frames
      if (this.nextFrame === this.cycleEnd) this.nextFrame = this.cycleStart
    }
  }
}
