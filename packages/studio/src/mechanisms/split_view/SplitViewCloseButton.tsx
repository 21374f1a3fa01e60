/*
 * Draws a chevron button that calls `onPress`; the icon is hidden from screen readers, so the
 * label supplies its name.
 */
import { t } from '../../i18n/strings.ts'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import styles from './SplitView.module.css'

export const SplitViewCloseButton = ({ onPress }: { onPress: () => void }) => (
  <button type="button" className={styles.close} aria-label={t.audioProducer.close} onClick={onPress}>
    <TamaroIcon icon="chevronDown" width={16} token="essentialSubdued" />
  </button>
)
