import type { FlatNoteRegion } from '@quavella/korvane_flat/FlatProject'
import type { Instrument } from '../instruments/Instrument.ts'
import type { Timeline } from '../time/Timeline.ts'

const fieldsPerNote = 4

/** The notes of a region in time, found pass by pass: a region may be longer than any list could be. */
export class NoteRegionPlayer {
  readonly region: FlatNoteRegion
  readonly timeline: Timeline
  /** First frame, and the one behind the last. */
  readonly start: number
  readonly end: number
  /** Frame at which the next note begins; infinite when none does. */
  nextStart = Number.POSITIVE_INFINITY
  private readonly exactStart: number
  private readonly passFrames: number
  private readonly order: Uint32Array
  private readonly longestNote: number
  private pass = 0
  private next = 0

  constructor(region: FlatNoteRegion, timeline: Timeline) {
    this.region = region
    this.timeline = timeline
    this.exactStart = timeline.frameAt(region.startBeat)
    this.start = Math.round(this.exactStart)
    this.end = Math.round(timeline.frameAt(region.startBeat + region.length))
    this.passFrames = region.windowLength * timeline.framesPerBeat
    // Nobody can tell apart passes that are shorter, or that are counted from farther away.
    const isHeard = this.passFrames >= 1 && Number.isSafeInteger(this.start)
    const count = isHeard ? Math.floor(region.notes.length / fieldsPerNote) : 0
    this.order = Uint32Array.from({ length: count }, (_, i) => i).sort((a, b) => this.beat(a) - this.beat(b))
    this.longestNote = this.order.reduce((longest, note) => Math.max(longest, this.framesOf(note)), 0)
  }

  /** Makes the first note at or behind `frame` the next one. */
  seek(frame: number): void {
    this.pass = this.passAt(frame)
    this.next = this.findPlace(frame, this.pass)
    this.findNext()
    while (this.nextStart < frame) this.advance()
  }

  /** The note that begins at `nextStart`. */
  get nextNote(): number {
    return this.order[this.next] as number
  }

  advance(): void {
    this.next++
    this.findNext()
  }

  pitch(note: number): number {
    return this.region.notes[note * fieldsPerNote + 2] as number
  }

  velocity(note: number): number {
    return this.region.notes[note * fieldsPerNote + 3] as number
  }

  /** Frame at which the note ends that begins at `start`. */
  endOf(note: number, start: number): number {
    return Math.min(start + this.framesOf(note), this.end)
  }

  /** Frame at which the note began that is sounding at `frame`; -1 when it isn't. */
  soundingSince(note: number, frame: number): number {
    if (frame <= this.start || frame >= this.end) return -1
    const start = this.startOf(note, this.passAt(frame))
    return start < frame && this.endOf(note, start) > frame ? start : -1
  }

  get noteCount(): number {
    return this.order.length
  }

  /** Orders the sound of the notes that begin in frames `from` up to `to`. */
  want(instrument: Instrument, from: number, to: number): void {
    const end = Math.min(to, this.end)
    if (this.order.length === 0 || end <= this.start || from >= this.end) return
    let pass = this.passAt(from)
    for (let place = this.findPlace(from, pass); ; place++) {
      if (place === this.order.length) {
        place = 0
        pass++
      }
      const note = this.order[place] as number
      const start = this.startOf(note, pass)
      // What is no number is no place either.
      if (!(start < end)) return
      instrument.wantNote?.(this.pitch(note), this.velocity(note), to - start)
    }
  }

  /** Orders the beginning of the notes that sound at `frame`, for whoever joins them there. */
  wantHeld(instrument: Instrument, frame: number, frames: number): void {
    if (frame <= this.start || frame >= this.end) return
    const pass = this.passAt(frame)
    const end = this.findPlace(frame, pass)
    for (let place = this.findPlace(frame - this.longestNote, pass); place < end; place++) {
      const note = this.order[place] as number
      if (this.soundingSince(note, frame) >= 0)
        instrument.wantNote?.(this.pitch(note), this.velocity(note), frames)
    }
  }

  /** The place in the order of the first note that begins at or behind `frame` in this pass. */
  private findPlace(frame: number, pass: number): number {
    let low = 0
    let high = this.order.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (this.startOf(this.order[middle] as number, pass) < frame) low = middle + 1
      else high = middle
    }
    return low
  }

  private findNext(): void {
    if (this.order.length === 0) return
    if (this.next === this.order.length) {
      this.next = 0
      this.pass++
    }
    const start = this.startOf(this.nextNote, this.pass)
    this.nextStart = start < this.end ? start : Number.POSITIVE_INFINITY
  }

  private startOf(note: number, pass: number): number {
    return Math.round(
      this.exactStart + pass * this.passFrames + this.beat(note) * this.timeline.framesPerBeat,
    )
  }

  private passAt(frame: number): number {
    return Math.max(0, Math.floor((frame - this.exactStart + 0.5) / this.passFrames))
  }

  private framesOf(note: number): number {
    const length = (this.region.notes[note * fieldsPerNote + 1] as number) * this.timeline.framesPerBeat
    return Math.max(1, Math.round(length))
  }

  private beat(note: number): number {
    return this.region.notes[note * fieldsPerNote] as number
  }
}
