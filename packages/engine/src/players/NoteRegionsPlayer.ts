import type { FlatListDifference, FlatNoteRegion } from '@quavella/korvane_flat/FlatProject'
import type { Instrument } from '../instruments/Instrument.ts'
import type { Timeline } from '../time/Timeline.ts'
import { changeRegions } from './changeRegions.ts'
import { NoteRegionPlayer } from './NoteRegionPlayer.ts'

const mostNotes = 256

interface SoundingNote {
  region: NoteRegionPlayer | undefined
  id: number
  pitch: number
  end: number
}

/** Plays the note regions of one track on its instrument, each note at its frame. */
export class NoteRegionsPlayer {
  private regions: NoteRegionPlayer[] = []
  /** Only the first `soundingCount` sound. */
  private readonly sounding: SoundingNote[] = Array.from({ length: mostNotes }, () => ({
    region: undefined,
    id: 0,
    pitch: 0,
    end: 0,
  }))
  private soundingCount = 0
  /** A field, since a returned frame would cost an allocation. */
  private nextEvent = 0
  /** Regions count their notes downwards: live notes bear positive ids. */
  private lastId = 0

  /** `position` is the frame that plays next, none while the transport stands. */
  change(
    difference: FlatListDifference<FlatNoteRegion>,
    timeline: Timeline,
    position: number | undefined,
    instrument: Instrument | undefined,
  ): void {
    const create = (region: FlatNoteRegion) => new NoteRegionPlayer(region, timeline)
    this.regions = changeRegions(this.regions, difference, timeline, create, (before, after) => {
      if (position === undefined) return
      after?.seek(position)
      if (before) this.handOver(before, after, position, instrument)
    })
  }

  /**
   * Goes on at `frame`: notes that sound there too are held, others end, and those already begun start late, unless
   * they are over within `shortest` frames.
   */
  join(frame: number, instrument: Instrument | undefined, shortest = 0): void {
    for (const region of this.regions) {
      region.seek(frame)
      this.handOver(region, region, frame, instrument)
      for (let note = 0; note < region.noteCount; note++) {
        const since = region.soundingSince(note, frame)
        const isHeld = since >= 0 && region.endOf(note, since) >= frame + shortest
        if (isHeld && !this.isSounding(region, region.pitch(note)))
          this.start(region, note, since, instrument)
      }
    }
  }

  /** Orders what notes begin with in frames `position` to `position + frames`; `joins` after a jump. */
  want(instrument: Instrument, position: number, frames: number, joins: boolean): void {
    for (const region of this.regions) {
      if (joins) region.wantHeld(instrument, position, frames)
      region.want(instrument, position, position + frames)
    }
  }

  stop(instrument: Instrument | undefined): void {
    while (this.soundingCount > 0) this.end(0, instrument)
  }

  /** Renders frames `position` to `position + frames` of the instrument to the front of the output. */
  play(
    instrument: Instrument,
    position: number,
    frames: number,
    left: Float32Array,
    right: Float32Array,
  ): void {
    for (let done = 0; done < frames; ) {
      this.findNextEvent()
      const untilEvent = this.nextEvent - position
      const next = untilEvent >= frames ? frames : Math.max(done, untilEvent | 0)
      if (next > done && !instrument.silent) instrument.render(left, right, done, next)
      done = next
      if (done < frames) this.passEvents(position + done, instrument)
    }
  }

  private findNextEvent(): void {
    let next = Number.POSITIVE_INFINITY
    for (let i = 0; i < this.regions.length; i++)
      next = Math.min(next, (this.regions[i] as NoteRegionPlayer).nextStart)
    for (let i = 0; i < this.soundingCount; i++) next = Math.min(next, (this.sounding[i] as SoundingNote).end)
    this.nextEvent = next
  }

  /** Ends come first, so that a repeated note starts anew. */
  private passEvents(frame: number, instrument: Instrument): void {
    for (let i = this.soundingCount - 1; i >= 0; i--)
      if ((this.sounding[i] as SoundingNote).end <= frame) this.end(i, instrument)
    for (let i = 0; i < this.regions.length; i++) {
      const region = this.regions[i] as NoteRegionPlayer
      while (region.nextStart <= frame) {
        this.start(region, region.nextNote, region.nextStart, instrument)
        region.advance()
      }
    }
  }

  private start(
    region: NoteRegionPlayer,
    note: number,
    since: number,
    instrument: Instrument | undefined,
  ): void {
    const place = this.sounding[this.soundingCount]
    if (!place) return
    this.soundingCount++
    place.region = region
    place.id = --this.lastId
    place.pitch = region.pitch(note)
    place.end = region.endOf(note, since)
    instrument?.startNote(place.id, place.pitch, region.velocity(note), region.timeline.beatAt(since))
  }

  /** The last one takes its place. */
  private end(index: number, instrument: Instrument | undefined): void {
    const note = this.sounding[index] as SoundingNote
    const last = this.sounding[--this.soundingCount] as SoundingNote
    this.sounding[index] = last
    this.sounding[this.soundingCount] = note
    note.region = undefined
    instrument?.stopNote(note.id, 'release')
  }

  /** Keeps the notes of `before` that `after` holds at `frame`, and ends the others. */
  private handOver(
    before: NoteRegionPlayer,
    after: NoteRegionPlayer | undefined,
    frame: number,
    instrument: Instrument | undefined,
  ): void {
    for (let i = this.soundingCount - 1; i >= 0; i--) {
      const sounding = this.sounding[i] as SoundingNote
      if (sounding.region !== before) continue
      let end = -1
      for (let note = 0; after && note < after.noteCount; note++) {
        const since = after.pitch(note) === sounding.pitch ? after.soundingSince(note, frame) : -1
        if (since >= 0) end = Math.max(end, after.endOf(note, since))
      }
      if (end < 0) this.end(i, instrument)
      else {
        sounding.region = after
        sounding.end = end
      }
    }
  }

  private isSounding(region: NoteRegionPlayer, pitch: number): boolean {
    return this.sounding.some((note) => note.region === region && note.pitch === pitch)
  }
}
