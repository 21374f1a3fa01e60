import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../themes/TamaroIconName.ts'
import styles from './IconButton.module.css'
import { Pressable, type PressableProps } from './Pressable.tsx'

interface Props extends PressableProps {
  icon: TamaroIconName
  /** In pixels. */
  iconWidth?: number
  /** For screen readers. */
  'aria-label': string
}

/** A bare icon to press in a field of 40. */
export const IconButton = ({ icon, iconWidth = 16, className = '', ...rest }: Props) => (
  <Pressable {...rest} className={`${styles.button} ${className}`}>
    <TamaroIcon icon={icon} width={iconWidth} />
  </Pressable>
)
