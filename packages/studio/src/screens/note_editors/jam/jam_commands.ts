import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { AddNoteRegion, SetRegionData } from '@quavella/acp/project_management/commands/regionCommands'
import type { RegionRef } from '@quavella/acp/project_management/editing'
import { type Command, empty, program } from '@quavella/freedux/Command'
import { GetState } from '@quavella/freedux/meta_commands'
import type { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { roundToPrecision } from '@quavella/qutils/numbers'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { setMeasures } from '../../../song/edit/region_editing.ts'
import {
  CompositionAreaState,
  SetJamRegionId,
  SetSelectedRegion,
} from '../../../song/workspace/CompositionAreaState.ts'

/** Content with a name on the service is not sent there: what is still being played stays on this device. */
const keepHere = (data: NoteData): NoteData => data.setServerId('jam')

/** The silent region that takes what is being played. */
export const createGhostRegion = (place: RegionRef, startBeat: number, length: number): Command =>
  new SetSelectedRegion(undefined)
    .andThen(
      new AddNoteRegion({
        ...plainRegion,
        ...place,
        noteData: keepHere(NoteData.create(createUuid())),
        dataStartBeat: 0,
        dataEndBeat: length,
        startBeat,
        length,
        muted: true,
      }),
    )
    .andThen(new SetJamRegionId(place.regionId))

/** Notes of one pass of playing, and the beat from which they take the place of what earlier passes played. */
export interface Pass {
  readonly startBeat: number | undefined
  readonly noteIds: ReadonlySet<number>
}

/** Adds a note, which lies on a beat of the project, in place of what earlier passes played up to its end. */
function mergeAndAddNote(
  { id: regionId, startBeat, dataStartBeat, noteData }: NoteRegion,
  trackId: string,
  note: Note,
  pass: Pass,
): Command {
  const toData = (beat: number) => roundToPrecision(roundToPrecision(beat) - startBeat + dataStartBeat)
  const [from, to] = [toData(pass.startBeat ?? note.beat), toData(note.beat + note.length)]
  const replaced = noteData.notes.filter(({ id, beat }) => !pass.noteIds.has(id) && from <= beat && beat < to)
  const added = note.copy({ beat: toData(note.beat) })
  const data = noteData.removeNotes(new Set(replaced.map(({ id }) => id))).addAll([added])
  return new SetRegionData({ trackId, regionId, data: keepHere(data), ignoreOnClientIdMismatch: false })
}

/** Lets a region begin with its first note and end with its last one. */
const fitRegionToNotes = (place: RegionRef): Command =>
  new GetProject().bind((project) => {
    const region = project.getTrack(place.trackId)?.getRegion(place.regionId)
    if (!(region instanceof NoteRegion) || region.noteData.isEmpty) return empty
    const { notes } = region.noteData
    const first = notes.reduce((first, { beat }) => Math.min(first, beat), Infinity)
    const last = notes.reduce((last, { beat, length }) => Math.max(last, beat + length), -Infinity)
    const [dataStartBeat, dataEndBeat] = [roundToPrecision(first), roundToPrecision(last)]
    const measures = {
      startBeat: roundToPrecision(region.startBeat + dataStartBeat - region.dataStartBeat),
      dataStartBeat,
      dataEndBeat,
      length: roundToPrecision(dataEndBeat - dataStartBeat),
    }
    const names = Object.keys(measures) as (keyof typeof measures)[]
    return names.every((name) => region[name] === measures[name]) ? empty : setMeasures(place, measures)
  })

const extendAndAddNote = (region: NoteRegion, trackId: string, note: Note, pass: Pass): Command =>
  mergeAndAddNote(region, trackId, note, pass).andThen(fitRegionToNotes({ trackId, regionId: region.id }))

/** Adds a note to what is being played, or begins with it. */
export const addNoteToJam = (trackId: string, note: Note, pass: Pass): Command =>
  program(function* () {
    const { jamRegionId: regionId = createUuid() } = yield* new GetState(CompositionAreaState)
    const place = { trackId, regionId }
    const track = (yield* new GetProject()).getTrack(trackId)
    if (!track) return
    if (!track.getRegion(regionId)) yield* createGhostRegion(place, note.beat, note.length)
    const region = (yield* new GetProject()).getRegion(regionId)
    if (region instanceof NoteRegion) yield* extendAndAddNote(region, trackId, note, pass)
  })
