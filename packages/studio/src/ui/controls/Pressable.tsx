import type { ComponentProps } from 'react'
import styles from './buttons.module.css'

export interface PressableProps extends Omit<ComponentProps<'button'>, 'disabled'> {
  /**
   * Hears at which millisecond of the page somebody has pressed. The button is disabled without it, unless a menu or
   * popover makes it its trigger.
   */
  onPress: ((time: number) => unknown) | undefined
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
      onPress?.(event.timeStamp)
    }}
  />
)
