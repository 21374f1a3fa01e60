/*
 * Turns one region, its track and the chosen scale into a step grid, and gives the grid the means
 * to write, sound and extend that region. Scale and key give the pitches; these, the region, the
 * template and the cell size give the layout. The ids of track and region form the place that the
 * commands edit through the store. A changed region prop then makes a new layout, while place and
 * actions stay as they are.
 */
import type { NotePlaybackController } from '@quavella/acp/audio/notes/NotePlaybackController'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { Pitch } from '@quavella/qpitch/Pitch'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { useLayoutEffect, useMemo } from 'react'
import type { Observable } from 'rxjs'
import { t } from '../../../i18n/strings.ts'
import { NoteState } from '../../../song/note_entry/NoteState.ts'
import { pitchesOf } from '../../../song/note_entry/note_scale.ts'
import { useStore, useSubState } from '../../../ui/store/useSubState.ts'
import { getTrackThemeSetByColorIndex } from '../../../ui/themes/track_colors.ts'
import { StepGrid } from './StepGrid.tsx'
import { StepLayout } from './StepLayout.ts'
import { extendRegion, showAllNotes } from './sequencer_commands.ts'
import { stepActionsFor } from './stepActions.ts'

interface Props {
  track: Track
  region: NoteRegion
  playback: Pick<NotePlaybackController, 'startNote' | 'stopNote'>
  /** Of the playhead, in seconds. */
  positions: Observable<number>
  isTablet: boolean
  onRepeat: () => Promise<void>
}

const cellSizes = { phone: 32, tablet: 44 }

/** Writes the notes of one region, on the lanes and steps that are chosen. */
export function StepSequencer({ track, region, playback, positions, isTablet, onRepeat }: Props) {
  const store = useStore()
  const { scale, sequencerTemplate: template } = useSubState(NoteState)
  const musicKey = useSubState(ProjectState, ({ project }) => project.key)
  // The order is reversed, so lane 0 holds the last of the scale's pitches. The array is memoized
  // because the layout depends on its identity: a fresh one would rebuild the layout on every
  // render.
  const pitches = useMemo(() => pitchesOf(scale, { musicKey }).toReversed(), [scale, musicKey])
  const cellSize = isTablet ? cellSizes.tablet : cellSizes.phone
  const layout = useMemo(
    () => new StepLayout({ region, pitches, template, cellSize }),
    [region, pitches, template, cellSize],
  )
  // Built from the ids alone, so an edit that brings a new region object does not renew the
  // actions or run the effect below again.
  const place = useMemo(() => ({ trackId: track.id, regionId: region.id }), [track.id, region.id])
  const actions = useMemo(() => stepActionsFor(store, playback, place), [store, playback, place])
  const presets = useSubState(PresetsState)
  // The void matters: React would take a returned promise for a cleanup function.
  useLayoutEffect(() => void store.perform(showAllNotes(place)), [store, place])
  return (
    <StepGrid
      // Each region begins where its own notes are.
      key={region.id}
      layout={layout}
      isDrums={track.type === TrackType.drums}
      themeSet={getTrackThemeSetByColorIndex(track.predefinedColorIndex) ?? 'base'}
      openingPitch={openingPitchOf(region, track, presets)}
      positions={positions}
      actions={actions}
      onExtend={() => store.perform(extendRegion(place), 'persist', t.contributor.extendNoteRegion)}
      onRepeat={onRepeat}
    />
  )
}

/** The bass drum, the highest note, or where the instrument is at home. */
function openingPitchOf(
  { noteData }: NoteRegion,
  { type, trackPreset }: Track,
  presets: PresetsState,
): Pitch {
  if (type === TrackType.drums) return Pitch.C1
  // Without notes this stays at -Infinity, which is not finite, so the instrument decides below.
  const highest = noteData.notes.reduce((highest, { pitch }) => Math.max(highest, pitch.midiPitch), -Infinity)
  if (Number.isFinite(highest)) return Pitch.fromMidi(highest)
  const category = presets.getPresetById(trackPreset.id)?.meta?.subCategoryName ?? ''
  return /bass|808/i.test(category) ? Pitch.G2 : Pitch.G4
}
