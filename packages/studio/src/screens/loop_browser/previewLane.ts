/*
 * Keeps one extra track in the project, with at most one region on it, in step with the loop being
 * previewed. Showing it reads the loop and the cycle, makes the track if it is missing, and swaps
 * the region only when its place or lengths differ from what is wanted. Removing and colouring go
 * through a check that the track exists, so both can be performed at any time.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import type { CycleState } from '@quavella/acp/audio/state/CycleState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { AddNoteRegion, RemoveNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { RemoveTrack, SetTrackColor } from '@quavella/acp/project_management/commands/trackCommands'
import { type Command, empty, program } from '@quavella/freedux/Command'
import { GetState2 } from '@quavella/freedux/meta_commands'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { equals } from '@quavella/qutils/equals'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { LoopBrowserState } from '../../song/loops/LoopBrowserState.ts'
import { resolveLoopCycleFill } from '../../song/loops/loop_cycle_fill.ts'
import { previewRegionId, previewTrackId } from '../../song/loops/previewTrack.ts'

/** Shows below the other tracks where the loop that is being heard would lie. Not for the journal. */
export const showPreviewLane: Command = program(function* () {
  const [{ previewingLoop: loop }, { cycleState }] = yield* new GetState2(LoopBrowserState, AudioState)
  const { tracks } = yield* new GetProject()
  const options = { trackId: previewTrackId }
  const track =
    tracks.get(previewTrackId) ?? (yield* new AddTrack('', Preset.empty, TrackType.drums, options))
  // Undefined on a track that was just made. With no loop playing either, both sides of the
  // comparison below are undefined and nothing changes.
  const shown = track.getRegion(previewRegionId)
  const wanted = loop && spanOf(loop, cycleState)
  if (equals(shown && [shown.startBeat, shown.length, shown.dataLength], wanted)) return
  // The region's id is fixed, so the old one has to go before the new one is added. When no loop
  // is playing, this removal is all that happens.
  if (shown) yield* new RemoveNoteRegion({ regionId: previewRegionId })
  if (wanted) yield* addPreviewRegion(...wanted)
})

type Span = readonly [startBeat: number, length: number, lengthOfLoop: number]

function spanOf(loop: Loop1, cycle: CycleState): Span {
  // Without a length from the cycle the loop keeps its own: a loop of 8 beats gives a length of 8,
  // and a cycle that asks for 16 gives [startBeat, 16, 8].
  const { startBeat, length = loop.lengthInBeats } = resolveLoopCycleFill(cycle, 0, loop)
  return [startBeat, length, loop.lengthInBeats]
}

const addPreviewRegion = (...[startBeat, length, dataEndBeat]: Span) =>
  new AddNoteRegion({
    ...plainRegion,
    trackId: previewTrackId,
    regionId: previewRegionId,
    noteData: NoteData.create(createUuid()),
    dataStartBeat: 0,
    dataEndBeat,
    startBeat,
    length,
    name: 'Preview region',
  })

const ifThere = (command: Command<unknown>): Command =>
  new GetProject().bind(({ tracks }) => (tracks.has(previewTrackId) ? command.replace(undefined) : empty))

export const removePreviewLane = ifThere(new RemoveTrack({ trackId: previewTrackId }))

export const colorPreviewLane = (color: string): Command =>
  ifThere(new SetTrackColor({ trackId: previewTrackId, color }))
