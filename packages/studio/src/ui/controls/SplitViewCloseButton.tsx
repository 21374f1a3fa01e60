import { t } from '../../i18n/strings.ts'
import { Pressable } from './Pressable.tsx'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import styles from '../split_view/SplitView.module.css'

export const SplitViewCloseButton = ({ onPress }: { onPress: () => void }) => (
  <Pressable className={styles.close} aria-label={t.audioProducer.close} onPress={onPress}>
    <TamaroIcon icon="chevronDown" width={16} token="essentialSubdued" />
  </Pressable>
)
