/*
 * Draws the row of buttons for the selected track, and nothing when no track is selected.
 * Selection and clipboard come from `CompositionAreaState` and the track from `ProjectState`, so
 * the row follows changes in either. Buttons that don't suit the track are left out before
 * `InspectorRow` gets the list. Presses go to `TrackActions`, except for paste and import, which
 * the owner passes in.
 */
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { t } from '../../../i18n/strings.ts'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { selectedTrack } from '../../../song/workspace/selection.ts'
import type { SnackBarService } from '../../../ui/snack_bar/SnackBarService.tsx'
import { useSubState } from '../../../ui/store/useSubState.ts'
import { isSilent } from '../../arranger/timeline/trackRows.ts'
import type { TrackActions } from '../../studio_session/TrackActions.tsx'
import { InspectorRow, inspectorItem as item, pasteItem } from './InspectorRow.tsx'

interface Props {
  actions: TrackActions
  snackBarService: SnackBarService
  /**
   * Not enough by itself: the button also needs a note track.
   */
  offersJam: boolean
  onPaste: () => unknown
  onImport: () => unknown
}

export function TrackInspector({ actions, snackBarService, offersJam, onPaste, onImport }: Props) {
  const area = useSubState(CompositionAreaState)
  const track = useSubState(ProjectState, ({ project }) => selectedTrack(area, project))
  // This has to stay below the hooks, which React must meet in the same order on each render.
  if (!track) return null
  // One value decides both the label and the dot, so a button that offers to unmute also has its
  // dot.
  const silent = isSilent(track)
  const { studio } = t
  // A condition that fails leaves `false` in its place, and the filter below takes it out. With
  // `offersJam` false the row begins with the presets.
  const items = [
    offersJam && track.isNote && item('music', 'Jam', 'jam-button', () => actions.jam()),
    item('faders', 'Presets', 'sound-button', () => actions.edit('presetBrowser')),
    item('effects', studio.effects, 'effects-button', () => actions.edit('effectBrowser')),
    item('volumeUp', studio.volume, 'volume-button', () => actions.open('changeVolumeTool')),
    item('mute', silent ? studio.unmute : studio.mute, 'mute-button', () => actions.toggleMute(), {
      dot: silent,
      minimumDuration: 0,
    }),
    item('headphones', studio.solo, 'solo-button', () => actions.toggleSolo(), {
      dot: track.mixerChannelState.soloed,
      dotToken: 'textSpotlight',
      'aria-pressed': track.mixerChannelState.soloed,
    }),
    item('delete', studio.delete, 'delete-button', () => actions.delete()),
    item('copy', studio.duplicate, 'duplicate-button', () => actions.duplicate()),
    pasteItem(area.clipboardRegion, track, onPaste),
    track.isAudio && item('record', studio.record, 'record-button', () => actions.record()),
    track.isAudio && item('arrowDown', studio.import, 'import-button', onImport),
    item('name', studio.rename, 'rename-track-button', () => actions.open('renameTrackTool')),
  ]
  return (
    <InspectorRow
      items={items.filter((each) => each !== false)}
      onClose={() => void actions.close()}
      snackBarService={snackBarService}
    />
  )
}
