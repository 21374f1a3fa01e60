import { Switch as BaseSwitch } from '@base-ui/react/switch'
import type { ComponentProps } from 'react'
import styles from './Switch.module.css'

export interface SwitchProps extends Omit<ComponentProps<'span'>, 'onChange' | 'children' | 'style'> {
  value: boolean
  /** Without it the switch only shows its value: what holds it takes the taps. */
  onChange: ((value: boolean) => void) | undefined
}

export const Switch = ({ value, onChange, className = '', ...rest }: SwitchProps) => (
  <BaseSwitch.Root
    {...rest}
    {...(!onChange && { 'aria-hidden': true, tabIndex: -1, readOnly: true })}
    className={`${styles.track} ${className}`}
    checked={value}
    onCheckedChange={(checked) => onChange?.(checked)}
  >
    <BaseSwitch.Thumb className={styles.thumb} />
  </BaseSwitch.Root>
)
