import { type Command, program } from '@quavella/freedux/Command'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import type { Project } from '@quavella/qproject/project/Project'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { compareRegions } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { PresetsState } from '../presets/PresetsState.ts'
import { fromMixerChannelState } from '../project_management/channelSettings.ts'
import { AddTrack } from '../project_management/commands/AddTrack.ts'
import { SetAutomation } from '../project_management/commands/channelCommands.ts'
import { GetProject } from '../project_management/commands/projectCommands.ts'
import { AddNoteRegion, SetRegionData } from '../project_management/commands/regionCommands.ts'
import { carryNotes } from './carryNotes.ts'
import type { StrayNotes } from './strayNotes.ts'

/** The regions to which the notes belong now: their own on another track, or what lies in its place. */
export function findHeirs(project: Project, { region, track }: StrayNotes): readonly NoteRegion[] {
  const moved = project.trackForRegion(region.id)?.noteRegions.get(region.id)
  if (moved) return [moved]
  const others = project.tracks.get(track.id)?.noteRegions.values ?? []
  return others.filter((other) => other.overlaps(region.startBeat, region.endBeat)).sort(compareRegions)
}

/** Puts notes where they were written: into what lies there now, or else into their region, which comes back. */
export const bringBack = (stray: StrayNotes): Command =>
  program(function* () {
    const { region, track, from, to, latest, settled, isBack } = stray
    const project = yield* new GetProject()
    // Somebody else was quicker.
    if (!isBack && project.tracks.get(track.id)?.noteRegions.has(region.id)) return
    const heirs = findHeirs(project, stray)
    const pieces = heirs.length > 0 ? findGaps(region, heirs) : [region]
    const added = pieces.filter(hasNews(from, to))
    const [first] = [...heirs, ...added]
    // What was only erased is gone with its region.
    if (!first) return
    const { id: trackId } =
      project.trackForRegion(region.id) ?? project.tracks.get(track.id) ?? (yield* addAgain(track))
    for (const heir of heirs) {
      const data = carryInto(heir, stray)
      const place = { trackId, regionId: heir.id }
      if (data !== heir.noteData)
        yield* new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: false })
    }
    for (const { id, tempo, ...fields } of added) {
      yield* new AddNoteRegion({ ...fields, trackId, regionId: id, noteData: to })
    }
    // With an address it would only seem to tell that, where nothing else has to change.
    const name = (content: NoteData) => (heirs.length > 0 ? content.copy({ serverId: undefined }) : content)
    for (const data of Array.from(new Set([...settled, latest]), name)) {
      yield* new SetRegionData({ trackId, regionId: first.id, data, ignoreOnClientIdMismatch: true })
    }
  })

function carryInto(heir: NoteRegion, { region, from, to }: StrayNotes): NoteData {
  const { noteData } = heir
  // Of notes that are lost the project keeps the name.
  if (!noteData.isLoaded) return noteData
  const cut = (data: NoteData) => (heir.id === region.id ? data : cutFor(heir, region, data))
  return carryNotes({ from: cut(from), to: cut(to), onto: noteData }, noteData)
}

/** With its place in the mix. */
const addAgain = (track: Track): Command<Track> =>
  program(function* () {
    const { id: trackId, index, color, trackMetadata, mixerChannelState, softwareInstrumentState } = track
    const preset = PresetsState.empty.createPresetFromTrack(track)
    const channelSettings = fromMixerChannelState(mixerChannelState)
    const { instrumentData } = softwareInstrumentState ?? {}
    const options = { trackId, index, color, trackMetadata, instrumentData }
    const added = yield* new AddTrack(track.name, preset.copy({ channelSettings }), track.type, options)
    for (const automation of track.automations.values) yield* new SetAutomation({ trackId, automation })
    return added
  })

/** The notes of a region that sound during another one, at the beats that they have there. */
function cutFor(heir: NoteRegion, region: NoteRegion, data: NoteData): NoteData {
  const start = heir.startBeat - region.startBeat + region.dataStartBeat
  const notes = data.copyNotes(start, start + heir.dataLength)
  return data.withNotes(notes.map((note) => note.copy({ beat: note.beat + heir.dataStartBeat })))
}

/** The parts of a region's first pass that no other one covers; none when the region itself is there. */
function findGaps(region: NoteRegion, others: readonly NoteRegion[]): readonly NoteRegion[] {
  if (others[0]?.id === region.id) return []
  const end = region.startBeat + Math.min(region.length, region.dataLength)
  const ends = [region.startBeat, ...others.map(({ endBeat }) => endBeat)]
  return ends.flatMap((startBeat, index) => {
    const length = Math.min(others[index]?.startBeat ?? end, end) - startBeat
    if (length <= 1e-3) return []
    const dataStartBeat = region.dataStartBeat + startBeat - region.startBeat
    const window = { startBeat, length, dataStartBeat, dataEndBeat: dataStartBeat + length }
    return [region.copy({ id: createUuid(), ...window })]
  })
}

/** Whether somebody has written notes that sound in the region. */
function hasNews(from: NoteData, to: NoteData) {
  const old = new Set(from.notes.map((note) => note.toJson()))
  return ({ dataStartBeat, dataEndBeat }: NoteRegion): boolean =>
    to.notes.some((note) => dataStartBeat <= note.beat && note.beat < dataEndBeat && !old.has(note.toJson()))
}
