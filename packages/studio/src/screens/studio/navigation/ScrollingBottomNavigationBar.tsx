import type { ReactNode } from 'react'
import { t } from '../../../i18n/strings.ts'
import { Pressable } from '../../../ui/controls/Pressable.tsx'
import { TamaroIcon } from '../../../ui/themes/TamaroIcon.tsx'
import styles from './Navigation.module.css'

interface Props {
  /** Comes before what an item does. */
  onPressItem?: (() => void) | undefined
  /** Leads the row with a button that closes it. */
  onClose?: () => void
  children: ReactNode
}

/** A row of `IconOverLabel` that scrolls where it is wider than the screen. */
export const ScrollingBottomNavigationBar = ({ onPressItem, onClose, children }: Props) => (
  <div className={styles.bar}>
    {onClose && <CloseInspectorButton onPress={onClose} />}
    <div className={styles.scroll}>
      <div className={styles.items} onClickCapture={onPressItem}>
        {children}
      </div>
    </div>
  </div>
)

const CloseInspectorButton = ({ onPress }: { onPress: () => void }) => (
  <Pressable className={styles.close} aria-label={t.audioProducer.close} onPress={onPress}>
    <TamaroIcon icon="circleCancel" width={16} />
  </Pressable>
)
