import type { ReactNode } from 'react'
import styles from './buttons.module.css'
import { Pressable, type PressableProps } from './Pressable.tsx'
import { type Press, usePreventDoublePress } from './usePreventDoublePress.ts'

export interface AsyncButtonProps extends PressableProps {
  onPress: Press | undefined
  icon?: ReactNode
  /** How long a press keeps the button from taking another one, in milliseconds: 1000 when absent. */
  minimumDuration?: number | undefined
}

/** A button that takes no second press while the first one runs. */
export function AsyncButton({
  onPress,
  icon,
  minimumDuration,
  className = styles.filled,
  children,
  ...rest
}: AsyncButtonProps) {
  const press = usePreventDoublePress(onPress, minimumDuration)
  return (
    <Pressable
      {...rest}
      className={className}
      // While it is busy, the button keeps the focus and its look.
      aria-disabled={onPress && !press}
      onPress={onPress && (() => press?.())}
    >
      {icon}
      {children}
    </Pressable>
  )
}
