import type { ReactNode } from 'react'
import { IconButton } from './IconButton.tsx'
import styles from './Picker.module.css'
import { Pressable } from './Pressable.tsx'
import type { Press } from './usePreventDoublePress.ts'

interface Props {
  children: ReactNode
  onPrevious: Press | undefined
  onNext: Press | undefined
  onPress: Press | undefined
}

/** Steps through a list, one name at a time. */
export const Picker = ({ children, onPrevious, onNext, onPress }: Props) => (
  <div className={styles.picker}>
    <IconButton
      icon="chevronLeft"
      aria-label="Previous"
      data-testid="picker_previous"
      className={styles.step}
      onPress={onPrevious}
    />
    {onPress ? (
      <Pressable className={styles.choice} onPress={onPress}>
        {children}
      </Pressable>
    ) : (
      <div className={styles.choice}>{children}</div>
    )}
    <IconButton
      icon="chevronRight"
      aria-label="Next"
      data-testid="picker_next"
      className={styles.step}
      onPress={onNext}
    />
  </div>
)
