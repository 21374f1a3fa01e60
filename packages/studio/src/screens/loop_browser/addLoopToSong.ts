/*
 * Turns a loop into a track of the song. The stretch of beats is settled first and the edit is
 * built, then the lane is animated, and at last the lane gives way to the track while the preview
 * stops. Others can change the song during each await, so its tempo and key are compared again
 * before the edit is performed. For the first loop, playback then starts where the loop begins.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { CycleState } from '@quavella/acp/audio/state/CycleState'
import { SetBpm, SetKey } from '@quavella/acp/project_management/commands/projectCommands'
import { SetTrackColor } from '@quavella/acp/project_management/commands/trackCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { type Command, program } from '@quavella/freedux/Command'
import { INumRange } from '@quavella/qparam/INumRange'
import type { Project } from '@quavella/qproject/project/Project'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { t } from '../../i18n/strings.ts'
import { newTrackColor } from '../../song/edit/newTrackColor.ts'
import { onlyIn } from '../../song/edit/onlyIn.ts'
import { adoptTempoAndKey } from '../../song/loops/adoptTempoAndKey.ts'
import { resolveLoopCycleFill } from '../../song/loops/loop_cycle_fill.ts'
import { isOfSong } from '../../song/loops/previewTrack.ts'
import { linear } from '../../ui/motion/curves.ts'
import { fitOtherLoops } from './fitOtherLoops.ts'
import type { LoopBrowserNeeds } from './LoopBrowserSession.ts'
import type { LoopPreview } from './LoopPreview.ts'
import { colorPreviewLane, removePreviewLane } from './previewLane.ts'

type Needs = Pick<
  LoopBrowserNeeds,
  'store' | 'audioController' | 'loopsController' | 'transportService' | 'addLoop' | 'timeline'
> & { readonly preview: Pick<LoopPreview, 'isPreviewing' | 'stop'> }

type Placing = Awaited<ReturnType<LoopBrowserNeeds['loopsController']['buildAddAudioLoopCommand']>>

/**
 * Puts a loop on a track of its own, where its preview shows it. The first one gives the song its tempo and key, and
 * begins to play, again and again.
 */
export async function addLoopToSong(loop: Loop1, needs: Needs): Promise<void> {
  const { store, audioController, loopsController, transportService, preview, addLoop } = needs
  // Functions rather than values, because the state has to be read afresh after each await.
  const state = () => store.rootStateStream.value
  const song = () => state().get(ProjectState).project
  const project = song()
  // At beat 21 with a loop of 8 beats, 21 / 8 is cut to 2 and the slot starts at beat 16. Beat -3
  // is cut to -0, which adding 0 turns into a plain 0.
  const span = resolveLoopCycleFill(
    state().get(AudioState).cycleState,
    startOfSlot(transportService.currentBeat(project.tempo), loop.lengthInBeats),
    loop,
  )
  // Made once, outside fit(), so that fitting again builds the same track and region under the
  // same ids.
  const place = { ...span, trackId: createUuid(), regionId: createUuid() }
  // Hands back the project it started from, so that the loop below can tell whether the edit still
  // suits the song.
  const fit = async (before: Project) => {
    const tracks = before.tracks.values.filter(isOfSong)
    const adjusted = adoptTempoAndKey(before, tracks, loop)
    const placing = await (loop.type === 'audio'
      ? loopsController.buildAddAudioLoopCommand(loop, adjusted, place)
      : loopsController.buildAddNoteLoopCommand(loop, adjusted, place))
    return { before, isFirst: tracks.length === 0, edit: addTrack(placing, before, adjusted) }
  }
  // If this is built for 120 bpm and somebody sets 98 during the animation, it is built again for
  // 98. As fit() waits too, the check is repeated until nothing has changed meanwhile.
  let fitted = await fit(project)

  await store.perform(colorPreviewLane(newTrackColor(loop.trackType)))
  await addLoop.forwardTo(1, linear)
  // Somebody else may have given the song its tempo and key meanwhile.
  while (song().bpm !== fitted.before.bpm || song().key !== fitted.before.key) fitted = await fit(song())
  // A new track goes last.
  await store.perform(removePreviewLane, 'local')
  const added = store.perform(onlyIn(project.id, fitted.edit), 'persist', t.contributor.addLoop)
  // At the same moment, so that one goes over into the other.
  const stopped = preview.isPreviewing(loop) && preview.stop()
  // stopped is false when this loop isn't being previewed, which Promise.all takes as done.
  await Promise.all([added, stopped])
  needs.timeline.showTrack(place.trackId)
  // Later loops leave the transport alone, and so does a loop whose song is no longer the open
  // one.
  if (!fitted.isFirst || song().id !== project.id) return
  fitOtherLoops(place.trackId, needs)
  const { cycleState } = state().get(AudioState)
  // A cycle that is already on is kept. Otherwise it covers one pass: from beat 16, a loop of 16
  // beats cycles from 16 to 32.
  if (!cycleState.enabled) {
    const rangeBeats = new INumRange(span.startBeat, span.startBeat + loop.lengthInBeats)
    await audioController.setCycleState(new CycleState({ enabled: true, rangeBeats }))
  }
  // Read again because the edit may have changed the tempo, on which the position of a beat
  // depends.
  const { tempo } = song()
  await audioController.setTimelinePosition(tempo.beatToPosition(span.startBeat))
  await audioController.play()
}

/** The first beat of the stretch, as long as the loop, that holds the beat. */
const startOfSlot = (beat: number, length: number): number => length * Math.trunc(beat / length) + 0

const addTrack = (placing: Placing, before: Project, adjusted: Project): Command =>
  program(function* () {
    // Key and tempo come before the placing, which was built for the adjusted project. Just what
    // differs is set.
    if (adjusted.key !== before.key) yield* new SetKey({ newKey: adjusted.key })
    if (adjusted.bpm !== before.bpm) yield* new SetBpm({ newBpm: adjusted.bpm })
    const placed = yield* placing
    // An empty result means that there is no track to colour, so the program ends with an error.
    if (!placed) throw new Error('The loop has no sound')
    const { id: trackId, type } = placed.track
    yield* new SetTrackColor({ trackId, color: newTrackColor(type) })
  })
