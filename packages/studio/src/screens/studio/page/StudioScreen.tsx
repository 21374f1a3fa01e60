import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { useEffect } from 'react'
import { ExportState } from '../../../song/mixes/ExportState.ts'
import { trackIcon } from '../../../song/presets/trackIcon.ts'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { PushStudioEditor, StudioState } from '../../../song/workspace/StudioState.ts'
import { inspectorForSelection } from '../../../song/workspace/selection.ts'
import { traitsOf } from '../../../song/workspace/sheets.ts'
import { useBackButton, useRouter } from '../../../ui/router/useRouter.ts'
import { useStream } from '../../../ui/store/useStream.ts'
import { useSubState } from '../../../ui/store/useSubState.ts'
import { CompositionAreaContainer } from '../../arranger/timeline/CompositionAreaContainer.tsx'
import { RunningImportsLayer } from '../../arranger/timeline/RunningImportsLayer.tsx'
import { TransportControlsContainer } from '../../arranger/transport/TransportControls.tsx'
import { Collaborators } from '../../collaboration/Collaborators.tsx'
import { OnboardingKeys } from '../../loop_onboarding/OnboardingKeys.ts'
import { OnboardingOverlay } from '../../loop_onboarding/OnboardingOverlay.tsx'
import { addInstrument } from '../../studio_session/addInstrument.tsx'
import { StudioEditorController } from '../../studio_session/EditorAnimations.ts'
import type { StudioSession } from '../../studio_session/StudioSession.ts'
import { StudioEditors } from '../editors/StudioEditors.tsx'
import { BottomNavigation } from '../navigation/BottomNavigation.tsx'
import { MixdownItem } from '../navigation/MixdownItem.tsx'
import { StudioSheets } from '../sheets/StudioSheets.tsx'
import { sheetScreens } from '../sheets/sheetScreens.tsx'
import { keepSketch } from './keptSketch.ts'
import { ProjectMenu } from './ProjectMenu.tsx'
import styles from './Studio.module.css'
import { Studio } from './Studio.tsx'
import { sketchSong } from './sketchSong.ts'

export function StudioScreen({ session }: { session: StudioSession }) {
  const { timeline, timelineActions, transport, editors, audioController, projectActions, trackCreation } =
    session
  const { exportService, snackBarService, trackingService } = session.needs
  const { pop } = useRouter()
  // Not the project itself, which is another with every note that is played.
  const [projectId, title, bpm, key, hasTracks] = useSubState(
    ProjectState,
    ({ project }) => [project.id, project.title, project.bpm, project.key, project.tracks.size > 0] as const,
  )
  const presets = useSubState(PresetsState)
  const { studioEditors, studioSheet } = useSubState(StudioState)
  const inspector = useSubState(CompositionAreaState, inspectorForSelection)
  const isPlaying = useStream(transport.isPlaying)
  const isExporting = useSubState(ExportState, (state) => state.isExporting)
  const isMetronomeOn = useSubState(AudioState, ({ metronomeState }) => metronomeState.enabled)
  const isRecording = useSubState(AudioState, ({ recordingState }) => recordingState.status === 'recording')
  const hasHistory = useSubState(
    HistoryState,
    ({ undoStack, redoStack }) => undoStack.length + redoStack.length > 0,
  )
  const { running: imports } = session.needs.fileImportService
  const isImporting = useStream(imports.stream, (running) => running.length > 0)
  const editorController = new StudioEditorController(editors, studioEditors)
  useBackButton(studioEditors.length > 0 ? () => void editorController.collapseEditorView() : undefined)
  useKeptSketch(projectId, session)

  return (
    <main className={styles.page}>
      <Studio
        project={{ title, bpm, key }}
        splitView={editors.splitView}
        onBack={() => void pop()}
        collaborators={<Collaborators actions={session.collaboration} />}
        menu={
          <ProjectMenu
            isMetronomeOn={isMetronomeOn}
            isExporting={isExporting}
            actions={{
              rename: () => void projectActions.rename(),
              changeTempo: () => void projectActions.changeTempo(),
              changeKey: () => void projectActions.changeKey(),
              toggleMetronome: () => void projectActions.toggleMetronome(),
              export: () => void exportService.showExportSheet(projectId),
            }}
          />
        }
        contextualTitle={traitsOf(studioSheet).help?.()}
        timeline={
          (hasTracks || isImporting) && (
            <CompositionAreaContainer
              timeline={timeline}
              actions={timelineActions}
              iconOf={(track) => (presets.viewHasBeenLoaded ? trackIcon(presets, track) : undefined)}
              onTapOutside={() => void timelineActions.selectTrack(undefined)}
            >
              <RunningImportsLayer timeline={timeline} imports={imports} />
            </CompositionAreaContainer>
          )
        }
        transportBar={
          <div ref={editors.transportBar}>
            <TransportControlsContainer
              actions={session.transportActions}
              isPlaying={isPlaying}
              togglePlay={() => void transport.togglePlay()}
            />
          </div>
        }
        editors={<StudioEditors session={session} />}
        bottomNavigation={
          <BottomNavigation
            onPressItem={snackBarService.hideCurrentSnackBar}
            onLoops={() => void session.store.perform(new PushStudioEditor('loopBrowser'))}
            loopsRef={OnboardingKeys.loopsNavItem}
            onInstrument={(instrument) => void addInstrument(instrument, session)}
            onVoice={() => void trackCreation.openVoice()}
            onImport={() => void trackCreation.importFile()}
          >
            <MixdownItem session={session} />
          </BottomNavigation>
        }
        isEmpty={!hasTracks && !hasHistory && studioEditors.length === 0}
        isRecording={isRecording}
        // Already while the editors are leaving: the items below it are not what one reaches for.
        openSheet={studioEditors.length === 0 ? studioSheet : inspector}
      />
      <StudioSheets audioController={audioController} trackingService={trackingService}>
        {(sheet) => sheetScreens[sheet](session, sheet)}
      </StudioSheets>
      <OnboardingOverlay session={session} />
    </main>
  )
}

/** Phones end a page that is out of sight without a word. */
function useKeptSketch(projectId: string, { store }: StudioSession): void {
  useEffect(() => {
    const keep = () => {
      if (document.hidden) keepSketch(projectId, sketchSong(store.rootStateStream.value))
    }
    document.addEventListener('visibilitychange', keep)
    return () => document.removeEventListener('visibilitychange', keep)
  }, [projectId, store])
}
