import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { type Command, program } from '@quavella/freedux/Command'
import type { RootState } from '@quavella/freedux/RootState'
import type { BaseStore } from '@quavella/freedux/Store'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Track } from '@quavella/qproject/tracks/Track'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { t } from '../../i18n/strings.ts'
import { addRegionByExample } from '../edit/region_editing.ts'
import { addTrackByExample } from '../edit/track_copies.ts'
import { clearTrackSpace } from '../edit/track_util.ts'
import { CompositionAreaState } from '../workspace/CompositionAreaState.ts'
import { cleanupJamGhostRegion, setSelectedTrackAndRegion } from '../workspace/composition_area_commands.ts'

/** As the song takes it: it sounds, and its notes are sent. */
const audible = (jam: NoteRegion): NoteRegion =>
  jam.copy({ noteData: jam.noteData.copy({ serverId: undefined }), muted: false })

/** Yields the id of the region, none when nothing was played. */
const addPlayed = (jamRegionId: string, keepsEmpty: boolean): Command<string | undefined> =>
  program(function* () {
    const project = yield* new GetProject()
    const track = project.trackForRegion(jamRegionId)
    const jam = track?.getRegion(jamRegionId)
    if (!track || !(jam instanceof NoteRegion) || (jam.noteData.isEmpty && !keepsEmpty)) return undefined
    const regionId = createUuid()
    yield* clearTrackSpace(new Set([jamRegionId]), track.id, jam.endBeat, jam.startBeat)
    yield* addRegionByExample(audible(jam), track.id, regionId)
    yield* setSelectedTrackAndRegion(track.id, regionId)
    return regionId
  })

/**
 * Turns what is being played into a region that everybody hears, in place of what lies there, and selects it.
 * Answers its id, none when nothing was played.
 */
export async function saveJam(store: BaseStore, { keepsEmpty = false } = {}): Promise<string | undefined> {
  const root = store.rootStateStream.value
  const { jamRegionId } = root.get(CompositionAreaState)
  // Together with its track it may come back, as what it was.
  if (jamRegionId === undefined || !root.get(ProjectState).project.trackForRegion(jamRegionId))
    return undefined
  // Should this fail, the notes are still there.
  const regionId = await store.perform(addPlayed(jamRegionId, keepsEmpty), 'persist', t.contributor.saveJam)
  await store.perform(cleanupJamGhostRegion(jamRegionId), 'local')
  return regionId
}

/** What was being played on the track, none when that has no notes. */
export function findJam(root: RootState, track: Track): NoteRegion | undefined {
  const jam = track.getRegion(root.get(CompositionAreaState).jamRegionId ?? '')
  return jam instanceof NoteRegion && !jam.noteData.isEmpty ? jam : undefined
}

/** Gives what was being played a track of its own, like the one that it has lost. */
export async function keepJam(store: BaseStore, jam: NoteRegion, track: Track): Promise<void> {
  const edit = addTrackByExample(store.get(PresetsState), track).bind(({ id }) =>
    addRegionByExample(audible(jam), id, createUuid()),
  )
  await store.perform(edit, 'persist', t.contributor.saveJam)
  await store.perform(cleanupJamGhostRegion(jam.id), 'local')
}
