import type { ComponentProps } from 'react'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../themes/TamaroIconName.ts'
import styles from './IconButton.module.css'
import type { Press } from './usePreventDoublePress.ts'

interface Props extends Omit<ComponentProps<'button'>, 'onClick' | 'disabled'> {
  icon: TamaroIconName
  onPress: Press | undefined
  /** For screen readers. */
  'aria-label': string
}

/** A bare icon to press, 16 wide in a field of 40. */
export const IconButton = ({ icon, onPress, className = '', ...rest }: Props) => (
  <button
    type="button"
    {...rest}
    className={`${styles.button} ${className}`}
    disabled={!onPress}
    onClick={() => onPress?.()}
  >
    <TamaroIcon icon={icon} width={16} />
  </button>
)
