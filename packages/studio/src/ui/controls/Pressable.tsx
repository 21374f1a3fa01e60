import type { ComponentProps } from 'react'
import styles from './buttons.module.css'
import type { Press } from './usePreventDoublePress.ts'

export interface PressableProps extends Omit<ComponentProps<'button'>, 'disabled'> {
  /** The button is disabled without one, unless a menu or popover makes it its trigger. */
  onPress: Press | undefined
}

/** What all buttons are made of. */
export const Pressable = ({ onPress, onClick, className = '', ...rest }: PressableProps) => (
  <button
    type="button"
    disabled={!onPress}
    {...rest}
    className={`${styles.plain} ${className}`}
    onClick={(event) => {
      onClick?.(event)
      onPress?.()
    }}
  />
)
