import { Pressable, type PressableProps } from '../../../ui/controls/Pressable.tsx'
import styles from './TextLink.module.css'

/** Words in a text that lead elsewhere. */
export const TextLink = (props: Pick<PressableProps, 'onPress' | 'children'>) => (
  <Pressable {...props} role="link" className={styles.link} />
)
