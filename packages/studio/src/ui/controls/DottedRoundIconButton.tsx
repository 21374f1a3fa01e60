import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import styles from './buttons.module.css'
import { Pressable, type PressableProps } from './Pressable.tsx'

/** Adds something to a row of round things. */
export const DottedRoundIconButton = (props: PressableProps) => (
  <Pressable {...props} className={styles.dotted}>
    <svg className={styles.outline} width="40" height="40" aria-hidden="true">
      <circle cx="20" cy="20" r="19.5" />
    </svg>
    <TamaroIcon icon="add" width={16} token="textSubdued" />
  </Pressable>
)
