/*
 * Connects the step grid to the selected track and region of the project. The container follows
 * the store and shows a load indicator until there is a track with a note region. Steps then
 * derives a layout from the region, the scale and the template, and hands the grid its actions.
 * Edits go to the store as commands and come back as a new region, from which the layout is built
 * again. Much is memoized, so that unrelated changes to the store don't rebuild the grid's inputs.
 */
import { NotePlaybackController } from '@quavella/acp/audio/notes/NotePlaybackController'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { RootState } from '@quavella/freedux/RootState'
import { Pitch } from '@quavella/qpitch/Pitch'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Track } from '@quavella/qproject/tracks/Track'
import { TrackType } from '@quavella/qproject/tracks/TrackType'
import { useMemo, useState } from 'react'
import { NoteState } from '../../creator/note_entry/NoteState.ts'
import { pitchesOf } from '../../creator/note_entry/note_scale.ts'
import { t } from '../../i18n/strings.ts'
import { LoadIndicator } from '../../mechanisms/controls/LoadIndicator.tsx'
import { DynamicSizeSheet } from '../../mechanisms/modal/Modal.ts'
import { showModal } from '../../mechanisms/modal/showModal.ts'
import { getTrackThemeSetByColorIndex } from '../../mechanisms/project/track_colors.ts'
import { SplitViewBottomScaffold } from '../../mechanisms/split_view/SplitViewBottomScaffold.tsx'
import { useStream } from '../../mechanisms/store/useStream.ts'
import { StoreContext, useSubState } from '../../mechanisms/store/useSubState.ts'
import { CompositionAreaState } from '../arranger/state/CompositionAreaState.ts'
import { selectedRegion, selectedTrack } from '../arranger/state/scale.ts'
import type { EditorProps } from '../studio/editors/editorScreens.tsx'
import { ClearStudioEditors, SetStudioSheet } from '../studio/state/StudioState.ts'
import { NoteEditorHeader } from './NoteEditorHeader.tsx'
import { SequencerSettings } from './SequencerSettings.tsx'
import { StepGrid } from './StepGrid.tsx'
import { StepLayout } from './StepLayout.ts'
import { extendRegion } from './sequencer_commands.ts'
import { stepActionsFor } from './stepActions.ts'

const cellSizes = { phone: 32, tablet: 44 }

function selectionOf(root: RootState) {
  const { project } = root.get(ProjectState)
  const area = root.get(CompositionAreaState)
  const region = selectedRegion(area, project)
  // A region of another kind, such as audio, counts as none, so Steps can rely on having notes.
  return { track: selectedTrack(area, project), region: region instanceof NoteRegion ? region : undefined }
}

/** Writes the notes of the selected region. */
export function SequencerContainer({ session, editorController, trackId }: EditorProps) {
  const { store } = session
  const { track, region } = useStream(store.rootStateStream, selectionOf)
  const isDrums = track?.type === TrackType.drums
  // The sheet gets this session's store through its own context, so that its hooks find it
  // wherever the modal is mounted. Drums have no scale to set.
  const openSettings = () =>
    void showModal(
      new DynamicSizeSheet((close) => (
        <StoreContext value={store}>
          <SequencerSettings hasScale={!isDrums} onClose={() => close()} />
        </StoreContext>
      )),
    )
  return (
    <SplitViewBottomScaffold
      editor="sequencer"
      editorController={editorController}
      header={
        <NoteEditorHeader
          trackId={trackId}
          onClose={() => void editorController.collapseEditorView()}
          onSettings={openSettings}
        />
      }
      body={track && region ? <Steps session={session} track={track} region={region} /> : <LoadIndicator />}
    />
  )
}

interface StepsProps extends Pick<EditorProps, 'session'> {
  track: Track
  region: NoteRegion
}

/**
 * A component of its own, so that its hooks run only once both track and region exist.
 */
function Steps({ session, track, region }: StepsProps) {
  const { store, editors, needs } = session
  const { audioEngineService, deviceService, transportService } = needs
  const { scale, sequencerTemplate: template } = useSubState(NoteState)
  const musicKey = useSubState(ProjectState, ({ project }) => project.key)
  // Reversing makes a new array each time. Without the memo, the layout below would be built anew
  // on every render.
  const pitches = useMemo(() => pitchesOf(scale, { musicKey }).toReversed(), [scale, musicKey])
  const cellSize = deviceService.isTablet ? cellSizes.tablet : cellSizes.phone
  const layout = useMemo(
    () => new StepLayout({ region, pitches, template, cellSize }),
    [region, pitches, template, cellSize],
  )
  // Worked out once, as Steps mounts. Notes written later don't change it, so the grid isn't given
  // a new opening place in the middle of work.
  const [openingPitch] = useState(() => openingPitchOf(region, track, store.rootStateStream.value))
  // Depends on the ids alone: an edit replaces the region object, but the place and the actions
  // made from it stay the same.
  const place = useMemo(() => ({ trackId: track.id, regionId: region.id }), [track.id, region.id])
  const actions = useMemo(
    () => stepActionsFor(store, audioEngineService.getController(NotePlaybackController), place),
    [store, audioEngineService, place],
  )
  return (
    <StepGrid
      layout={layout}
      isDrums={track.type === TrackType.drums}
      themeSet={getTrackThemeSetByColorIndex(track.predefinedColorIndex) ?? 'base'}
      openingPitch={openingPitch}
      positions={transportService.transportPositionStream}
      actions={actions}
      onExtend={() => store.perform(extendRegion(place), 'persist', t.contributor.extendNoteRegion)}
      onRepeat={async () => {
        // The editors are collapsed before the state forgets them, and the repeat tool opens in
        // the same command that clears them.
        await editors.collapseAll()
        await store.perform(new ClearStudioEditors().andThen(new SetStudioSheet('repeatTool')))
      }}
    />
  )
}

/** The highest note, or where the instrument is at home. */
function openingPitchOf({ noteData }: NoteRegion, { trackPreset }: Track, root: RootState): Pitch {
  const [first, ...others] = noteData.notes.map(({ pitch }) => pitch)
  // Pitches 60, 67 and 64 give 67. The first note is the starting value, so a single note is its
  // own highest.
  if (first)
    return others.reduce((highest, pitch) => (pitch.midiPitch > highest.midiPitch ? pitch : highest), first)
  // A preset that isn't known, or has no category, is treated like any instrument that is not a
  // bass.
  const category = root.get(PresetsState).getPresetById(trackPreset.id)?.meta?.subCategoryName ?? ''
  // Matches anywhere in the name and in either case: Sub Bass opens at G2, Piano at G4.
  return /bass|808/i.test(category) ? Pitch.G2 : Pitch.G4
}
