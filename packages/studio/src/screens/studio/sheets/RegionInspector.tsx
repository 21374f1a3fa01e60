import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { t } from '../../../i18n/strings.ts'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { selectedRegion, selectedTrack } from '../../../song/workspace/selection.ts'
import type { SnackBarService } from '../../../ui/snack_bar/SnackBarService.tsx'
import { useSubState } from '../../../ui/store/useSubState.ts'
import type { RegionActions } from '../../studio_session/RegionActions.ts'
import { InspectorRow, inspectorItem as item, pasteItem } from './InspectorRow.tsx'

interface Props {
  actions: RegionActions
  snackBarService: SnackBarService
}

export function RegionInspector({ actions, snackBarService }: Props) {
  const area = useSubState(CompositionAreaState)
  const project = useSubState(ProjectState, (state) => state.project)
  const { studio } = t
  const items = [
    item('arrowRight', studio.move, 'move-button', () => actions.open('moveTool')),
    item('fadeIn', studio.fadeIn, 'fade-in-button', () => actions.open('fadeInTool')),
    item('fadeOut', studio.fadeOut, 'fade-out-button', () => actions.open('fadeOutTool')),
    item('repeat', studio.repeat, 'repeat-button', () => actions.repeat()),
    item('split', studio.split, 'split-button', () => actions.split()),
    item('delete', studio.delete, 'delete-button', () => actions.delete()),
    item('copy', studio.duplicate, 'duplicate-button', () => actions.duplicate(), { minimumDuration: 0 }),
    item('cut', studio.cut, 'cut-button', () => actions.cut()),
    item('copy', studio.copy, 'copy-button', () => actions.copy()),
    pasteItem(area.clipboardRegion, selectedTrack(area, project), () => actions.paste()),
  ]
  const edit = item('equalizer', studio.edit, 'edit-button', () => actions.editNotes())
  return (
    <InspectorRow
      items={selectedRegion(area, project) instanceof NoteRegion ? [edit, ...items] : items}
      onClose={() => void actions.close()}
      snackBarService={snackBarService}
    />
  )
}
