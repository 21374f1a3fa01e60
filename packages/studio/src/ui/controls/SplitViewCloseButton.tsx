/*
 * Draws a chevron as a close button. The icon brings no text, so the translated label is what
 * names the button to screen readers.
 */
import { t } from '../../i18n/strings.ts'
import styles from '../split_view/SplitView.module.css'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import { Pressable } from './Pressable.tsx'

export const SplitViewCloseButton = ({ onPress }: { onPress: () => void }) => (
  <Pressable className={styles.close} aria-label={t.audioProducer.close} onPress={onPress}>
    <TamaroIcon icon="chevronDown" width={16} token="essentialSubdued" />
  </Pressable>
)
