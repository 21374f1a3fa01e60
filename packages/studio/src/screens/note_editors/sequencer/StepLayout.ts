import type { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { roundHalfAway, roundToPrecision } from '@quavella/qutils/numbers'
import {
  cellStartBeatsForRegion,
  type SequencerTemplate,
} from '../../../song/note_entry/sequencer_template.ts'

/** The cells of all lanes that begin together. */
interface StepColumn {
  /** In beats from the region's start, as the length. */
  readonly start: number
  readonly length: number
  /** What begins there in the song. */
  readonly mark: 'bar' | 'beat' | undefined
}

interface ShownNote {
  readonly note: Note
  readonly lane: number
  /** In beats from the region's start. */
  readonly start: number
}

interface Fields {
  readonly region: NoteRegion
  /** One for each lane, from the top. */
  readonly pitches: readonly Pitch[]
  readonly template: SequencerTemplate
  /** In pixels; cells are one apart. */
  readonly cellSize: number
}

const leastNoteWidth = 12

/** Where everything lies on the step sequencer. Widths and places are in pixels from the first cell. */
export class StepLayout {
  readonly region: NoteRegion
  readonly pitches: readonly Pitch[]
  readonly columns: readonly StepColumn[]
  readonly notes: readonly ShownNote[]
  /** From one lane to the next, and from one cell. */
  readonly step: number
  readonly cellLength: number

  constructor({ region, pitches, template, cellSize }: Fields) {
    this.region = region
    this.pitches = pitches
    this.step = cellSize + 1
    this.cellLength = template.cellLength
    this.columns = columnsOf(region, template)
    const lanes = new Map(pitches.map(({ midiPitch }, lane) => [midiPitch, lane]))
    this.notes = region.noteData.notes.flatMap((note) => {
      const lane = lanes.get(note.pitch.midiPitch)
      const start = roundToPrecision(note.beat - region.dataStartBeat)
      return lane === undefined || start < 0 || start >= region.dataLength ? [] : { note, lane, start }
    })
  }

  widthOf(beats: number): number {
    return (beats / this.cellLength) * this.step
  }

  widthOfNote({ length }: Note): number {
    return Math.max(leastNoteWidth, this.widthOf(length) - 1)
  }

  /** The lane of the pitch, or the next one below it. */
  laneOf({ midiPitch }: Pitch): number {
    // Drums don't lie in the order of their pitches.
    const own = this.pitches.findIndex((pitch) => pitch.midiPitch === midiPitch)
    if (own >= 0) return own
    return Math.max(
      0,
      this.pitches.findIndex((pitch) => pitch.midiPitch < midiPitch),
    )
  }

  /** A new note that fills the cell there. */
  noteAt(x: number, y: number): Note | undefined {
    return this.noteFor(
      Math.floor(y / this.step),
      this.columns.findLastIndex(({ start }) => this.widthOf(start) <= x),
    )
  }

  /** A new note that fills the cell. */
  noteFor(lane: number, index: number): Note | undefined {
    const [pitch, column] = [this.pitches[lane], this.columns[index]]
    if (!pitch || !column) return undefined
    const beat = roundToPrecision(this.region.dataStartBeat + column.start)
    return new Note({ beat, pitch, velocity: 1, length: column.length })
  }

  /** The note that begins in the cell, or else sounds at its middle. */
  noteIn(lane: number, index: number): Note | undefined {
    const column = this.columns[index]
    if (!column) return undefined
    const { start, length } = column
    const middle = start + length / 2
    const notes = this.notes.filter((shown) => shown.lane === lane)
    const found =
      notes.find((shown) => start <= shown.start && shown.start < start + length) ??
      notes.find((shown) => shown.start <= middle && middle < shown.start + shown.note.length)
    return found?.note
  }

  /** Of a note that ends so far behind its start: whole cells, at least one. */
  lengthOf(width: number): number {
    return Math.max(1, roundHalfAway(width / this.step)) * this.cellLength
  }
}

/** One pass of the region in steps that lie on the grid of the song. The first and the last may not be whole. */
function columnsOf(region: NoteRegion, template: SequencerTemplate): readonly StepColumn[] {
  const { startBeat, dataLength } = region
  const offset = roundToPrecision((Math.ceil(startBeat) - startBeat) % template.cellLength)
  // Also what is shorter than a cell has one.
  const starts = [...new Set([0, ...cellStartBeatsForRegion(template, offset, dataLength)])]
    .map((start) => roundToPrecision(start))
    .filter((start) => start < dataLength)
  return starts.map((start, index) => ({
    start,
    length: roundToPrecision((starts[index + 1] ?? dataLength) - start),
    mark: markOf(region, template, startBeat + start),
  }))
}

/** Steps of a whole beat show their bars alone, the smallest also each half beat. */
function markOf({ tempo }: NoteRegion, { cellLength }: SequencerTemplate, songBeat: number) {
  const beat = roundToPrecision(songBeat)
  if (Math.abs(beat % tempo.timeSignature.beatsPerBar) === 0) return 'bar'
  const isMarked = cellLength < 1 && Number.isInteger(cellLength < 0.25 ? 2 * beat : beat)
  return isMarked ? 'beat' : undefined
}
