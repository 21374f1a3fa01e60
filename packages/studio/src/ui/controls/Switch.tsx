/*
 * Draws a switch in one of two ways. With a handler it is a Base UI switch controlled by the
 * value; without one it is plain spans, hidden from screen readers, with the same classes.
 */
import { Switch as BaseSwitch } from '@base-ui/react/switch'
import type { ComponentProps } from 'react'
import styles from './Switch.module.css'

export interface SwitchProps extends Omit<ComponentProps<'span'>, 'onChange' | 'children' | 'style'> {
  value: boolean
  /** Without it the switch only shows its value: what holds it takes the taps. */
  onChange: ((value: boolean) => void) | undefined
}

export function Switch({ value, onChange, className = '', ...rest }: SwitchProps) {
  const look = `${styles.track} ${className}`
  if (!onChange) {
    // Undefined leaves the attribute out. React would write false as text, and a selector for the
    // mere attribute would still match.
    const state = { 'data-checked': value || undefined }
    return (
      <span {...rest} {...state} className={look} data-readonly aria-hidden="true">
        <span {...state} className={styles.thumb} />
      </span>
    )
  }
  return (
    <BaseSwitch.Root
      {...rest}
      className={look}
      checked={value}
      onCheckedChange={(checked) => onChange(checked)}
    >
      <BaseSwitch.Thumb className={styles.thumb} />
    </BaseSwitch.Root>
  )
}
