import type { ReactNode } from 'react'
import { t } from '../../../i18n/strings.ts'
import { AppBar } from '../../../ui/controls/AppBar.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { ControlsToggle } from '../../../ui/controls/ControlsToggle.tsx'
import { IconButton } from '../../../ui/controls/IconButton.tsx'
import styles from './SongDialog.module.css'

interface Props {
  title: string
  onClose: () => void
  onDone: () => Promise<void>
  adjustLabel: string
  adjustsAudio: boolean
  onAdjustsAudio: (adjusts: boolean) => void
  children: ReactNode
}

/** The frame in which the tempo or the key of the whole song is chosen. Nothing changes before "Done". */
export const SongDialog = ({
  title,
  onClose,
  onDone,
  adjustLabel,
  adjustsAudio,
  onAdjustsAudio,
  children,
}: Props) => (
  <div className={styles.dialog}>
    <AppBar
      backgroundColor="var(--background-elevated-base)"
      leading={<IconButton icon="cancel" aria-label={t.common.cancel} onPress={onClose} />}
      title={title}
      actions={
        <span className={styles.done}>
          <Button onPress={onDone}>{t.studio.done}</Button>
        </span>
      }
    />
    <div className={styles.content}>
      {children}
      <ControlsToggle icon="audio" text={adjustLabel} value={adjustsAudio} onChange={onAdjustsAudio} />
    </div>
  </div>
)
