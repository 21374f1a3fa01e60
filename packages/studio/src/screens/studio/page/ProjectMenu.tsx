import { t } from '../../../i18n/strings.ts'
import { MenuItem, MenuSwitch } from '../../../ui/menu/MenuItem.tsx'

interface ProjectActions {
  readonly rename: () => void
  readonly changeTempo: () => void
  readonly changeKey: () => void
  readonly toggleMetronome: () => void
  readonly export: () => void
}

interface Props {
  actions: ProjectActions
  isMetronomeOn: boolean
  isExporting: boolean
}

export const ProjectMenu = ({ actions, isMetronomeOn, isExporting }: Props) => (
  <>
    <MenuItem icon="name" onPress={actions.rename}>
      {t.studio.renameProject}
    </MenuItem>
    <MenuItem icon="metronome" onPress={actions.changeTempo}>
      {t.studio.changeTempo}
    </MenuItem>
    <MenuSwitch
      value={isMetronomeOn}
      onChange={actions.toggleMetronome}
      aria-label={isMetronomeOn ? t.studio.disableMetronome : t.studio.enableMetronome}
      data-testid="metronome-toggle-button"
    >
      {t.studio.metronome}
    </MenuSwitch>
    <MenuItem icon="scale" onPress={actions.changeKey}>
      {t.studio.changeKey}
    </MenuItem>
    <MenuItem icon="download" onPress={isExporting ? undefined : actions.export}>
      {isExporting ? t.studio.exporting : t.studio.export}
    </MenuItem>
  </>
)
