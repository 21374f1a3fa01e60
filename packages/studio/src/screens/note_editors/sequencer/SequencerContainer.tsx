/*
 * Puts the step sequencer of the selected region into the split view, with its settings in the
 * header. The selection comes from the store's stream, playback and playhead from the services of
 * the session, and all of it goes down as props. Where no note region is selected, a load
 * indicator takes the place of the grid.
 */
import { NotePlaybackController } from '@quavella/acp/audio/notes/NotePlaybackController'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { RootState } from '@quavella/freedux/RootState'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { TrackType } from '@quavella/qproject/TrackType'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { ClearStudioEditors } from '../../../song/workspace/StudioState.ts'
import { selectedRegion, selectedTrack } from '../../../song/workspace/selection.ts'
import { LoadIndicator } from '../../../ui/controls/LoadIndicator.tsx'
import { SplitViewBottomScaffold } from '../../../ui/split_view/SplitViewBottomScaffold.tsx'
import { useStream } from '../../../ui/store/useStream.ts'
import type { EditorProps } from '../../studio_session/EditorProps.ts'
import { NoteEditorHeader } from '../NoteEditorHeader.tsx'
import { SequencerSettings } from './SequencerSettings.tsx'
import { StepSequencer } from './StepSequencer.tsx'

/**
 * Reads project and area from one root, so that track and region belong to the same state.
 */
function selectionOf(root: RootState) {
  const { project } = root.get(ProjectState)
  const area = root.get(CompositionAreaState)
  return { track: selectedTrack(area, project), region: selectedRegion(area, project) }
}

/** Writes the notes of the selected region. */
export function SequencerContainer({ session, editorController, trackId }: EditorProps) {
  const { store, editors, needs, regionActions } = session
  const { track, region } = useStream(store.rootStateStream, selectionOf)
  // Each step waits for the one before: the editors are collapsed and cleared by the time the
  // region is repeated.
  const openRepeatTool = async () => {
    await editors.collapseAll()
    await store.perform(new ClearStudioEditors())
    await regionActions.repeat()
  }
  // Without a track the settings still offer a scale, since only the type for drums takes it away.
  // The body also needs the region to be a NoteRegion.
  return (
    <SplitViewBottomScaffold
      editor="sequencer"
      editorController={editorController}
      header={
        <NoteEditorHeader
          trackId={trackId}
          editorController={editorController}
          settings={(close) => (
            <SequencerSettings hasScale={track?.type !== TrackType.drums} onClose={close} />
          )}
        />
      }
      body={
        track && region instanceof NoteRegion ? (
          <StepSequencer
            track={track}
            region={region}
            playback={needs.audioEngineService.getController(NotePlaybackController)}
            positions={needs.transportService.transportPositionStream}
            isTablet={needs.deviceService.isTablet}
            onRepeat={openRepeatTool}
          />
        ) : (
          <LoadIndicator backgroundColor="transparent" />
        )
      }
    />
  )
}
