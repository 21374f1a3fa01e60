import { t } from '../../i18n/strings.ts'
import { RoundIconButton } from '../../ui/controls/RoundIconButton.tsx'
import { SplitViewCloseButton } from '../../ui/controls/SplitViewCloseButton.tsx'
import { PresetPickerContainer } from '../preset_browser/PresetPickerContainer.tsx'
import styles from './NoteEditor.module.css'

interface Props {
  trackId: string
  onClose: () => void
  /** The button is disabled without it. */
  onSettings: (() => void) | undefined
}

/** The top of the editors in which one plays and writes notes: what sounds, and what the editor offers. */
export const NoteEditorHeader = ({ trackId, onClose, onSettings }: Props) => (
  <div className={styles.header}>
    <SplitViewCloseButton onPress={onClose} />
    <div className={styles.sound}>
      <PresetPickerContainer trackId={trackId} />
    </div>
    <RoundIconButton
      icon="grid"
      aria-label={t.contributor.settings}
      decoration={{ borderRadius: 8 }}
      background={['var(--background-tinted-base)', 'var(--background-press)']}
      onPress={onSettings}
    />
  </div>
)
