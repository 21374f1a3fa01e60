import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import {
  AddNoteRegion,
  RemoveNoteRegion,
  SetRegionData,
} from '@quavella/acp/project_management/commands/regionCommands'
import { type Command, program, traverseCommand } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import type { Project } from '@quavella/qproject/project/Project'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'

/** Somebody who works on the notes of one track. */
interface Musician {
  readonly store: BaseStore
  /** The project without what is only previewed. */
  readonly committed: Project
}

export const place = { trackId: 'keys', regionId: 'hook' }

export const noteAt = (beat: number) => new Note({ beat, pitch: Pitch.fromMidi(60), velocity: 1 })

export const regionsOf = ({ committed }: Musician): readonly NoteRegion[] =>
  committed.tracks.get(place.trackId)?.noteRegions.values ?? []

/** When which notes sound, whatever regions they are in. */
export const heard = (musician: Musician) =>
  regionsOf(musician)
    .flatMap(({ startBeat, dataStartBeat, dataEndBeat, noteData }) =>
      noteData.copyNotes(dataStartBeat, dataEndBeat).map(({ beat }) => startBeat + beat),
    )
    .sort((a, b) => a - b)

/** As the step sequencer does: with whatever lies there at that moment. Answers whether anything changed. */
const edit = (
  { store }: Musician,
  change: (data: NoteData) => NoteData | undefined,
  { regionId } = place,
): Promise<boolean> =>
  store.perform(
    program(function* () {
      const { tracks } = yield* new GetProject()
      const present = tracks.get(place.trackId)?.noteRegions.get(regionId)?.noteData
      const data = present?.isLoaded ? change(present) : undefined
      if (data) yield* new SetRegionData({ ...place, regionId, data, ignoreOnClientIdMismatch: false })
      return data !== undefined
    }),
    'persist',
    'Note',
  )

export const write = (musician: Musician, beat: number, region = place) =>
  edit(musician, (data) => data.addAll([noteAt(beat)]), region)

export const erase = (musician: Musician, beat: number, region = place) =>
  edit(
    musician,
    (data) => {
      const note = data.notes.find((note) => note.beat === beat)
      return note && data.removeNotes(new Set([note.id]))
    },
    region,
  )

/** Puts regions in the place of one. */
export function exchange({ store }: Musician, removedId: string, regions: readonly NoteRegion[]) {
  const added = regions.map(
    ({ id: regionId, tempo, ...fields }) =>
      new AddNoteRegion({ ...fields, trackId: place.trackId, regionId }),
  )
  const commands = [new RemoveNoteRegion({ regionId: removedId }), ...added]
  return store.perform(
    traverseCommand(commands, (command: Command<unknown>) => command),
    'persist',
    'Replace',
  )
}
