import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { t } from '../../i18n/strings.ts'
import { RoundIconButton } from '../../mechanisms/controls/RoundIconButton.tsx'
import { SplitViewCloseButton } from '../../mechanisms/split_view/SplitViewCloseButton.tsx'
import { useSubState } from '../../mechanisms/store/useSubState.ts'
import styles from './NoteEditor.module.css'

interface Props {
  trackId: string
  onClose: () => void
  /** The button is disabled without it. */
  onSettings: (() => void) | undefined
}

/** The top of the editors in which one plays and writes notes: what sounds, and what the editor offers. */
export function NoteEditorHeader({ trackId, onClose, onSettings }: Props) {
  const name = useSubState(ProjectState, ({ project }) => project.getTrack(trackId)?.name)
  return (
    <div className={styles.header}>
      <SplitViewCloseButton onPress={onClose} />
      <span className={styles.sound}>{name}</span>
      <RoundIconButton
        icon="grid"
        aria-label={t.contributor.settings}
        decoration={{ borderRadius: 8 }}
        background={['var(--background-tinted-base)', 'var(--background-press)']}
        onPress={onSettings}
      />
    </div>
  )
}
