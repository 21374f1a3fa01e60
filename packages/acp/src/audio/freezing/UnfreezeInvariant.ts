import type { Invariant } from '@quavella/freedux/Invariant'
import type { RootState } from '@quavella/freedux/RootState'
import type { Project } from '@quavella/qproject/project/Project'
import { ProjectState } from '../../project_management/ProjectState.ts'
import { FreezeChecksum } from './FreezeChecksum.ts'
import { FreezeState, TrackFreezeState } from './TrackFreezeState.ts'

/** Unfreezes a track as soon as its rendered audio is no longer what the track sounds like. */
export class UnfreezeInvariant implements Invariant {
  process(before: RootState, after: RootState): RootState {
    const [{ project: previous }, { project }] = [before.get(ProjectState), after.get(ProjectState)]
    const [freezesBefore, freezes] = [before.get(TrackFreezeState), after.get(TrackFreezeState)]
    const isSame = previous.tracks === project.tracks && previous.bpm === project.bpm
    if (isSame || !freezes.hasFrozenTracks) return after

    const kept = project.tracks.keys.filter((trackId) => previous.tracks.has(trackId))
    const corrected = kept.reduce(
      (state, trackId) =>
        state.setFreezeState(
          trackId,
          correct(
            freezesBefore.getFreezeStateForTrack(trackId),
            state.getFreezeStateForTrack(trackId),
            project,
            trackId,
          ),
        ),
      freezes,
    )
    return after.set(TrackFreezeState, corrected)
  }
}

/** A freeze that came with the edit itself counts for nothing: it was made of the track before. */
function correct(before: FreezeState, after: FreezeState, project: Project, trackId: string): FreezeState {
  const isGone = before === FreezeState.empty || after === FreezeState.empty
  return isGone || before.freezeChecksum !== FreezeChecksum.calculate(project, trackId)
    ? FreezeState.empty
    : before
}
