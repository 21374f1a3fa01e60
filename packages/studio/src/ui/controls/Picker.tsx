/*
 * Places a name between two icon buttons that step back and forth. It keeps no state: the owner
 * passes the current name as children and changes it when a handler is called. Each handler that
 * is left undefined takes its action away.
 */
import type { ReactNode } from 'react'
import { t } from '../../i18n/strings.ts'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../themes/TamaroIconName.ts'
import { IconButton } from './IconButton.tsx'
import styles from './Picker.module.css'
import { Pressable } from './Pressable.tsx'
import type { Press } from './usePreventDoublePress.ts'

interface Props {
  /** Stands before the name. */
  icon?: TamaroIconName
  /**
   * The name of the current choice.
   */
  children: ReactNode
  /** For screen readers. */
  previousLabel?: string
  nextLabel?: string
  /**
   * Undefined disables the button, for example at the beginning of a list, because Pressable is
   * disabled without a handler.
   */
  onPrevious: Press | undefined
  onNext: Press | undefined
  /**
   * Without it the name is drawn in a plain div, so there is no disabled button to meet.
   */
  onPress: Press | undefined
}

/** Steps through a list, one name at a time. */
export function Picker({
  icon,
  children,
  previousLabel = t.common.previous,
  nextLabel = t.common.next,
  onPrevious,
  onNext,
  onPress,
}: Props) {
  // Shared by both forms of the middle part, so they look alike inside.
  const choice = (
    <>
      {icon && <TamaroIcon icon={icon} width={16} />}
      <span className={styles.name}>{children}</span>
    </>
  )
  return (
    <div className={styles.picker}>
      <IconButton
        icon="chevronLeft"
        aria-label={previousLabel}
        data-testid="picker_previous"
        className={styles.step}
        onPress={onPrevious}
      />
      {onPress ? (
        <Pressable className={styles.choice} onPress={onPress}>
          {choice}
        </Pressable>
      ) : (
        <div className={styles.choice}>{choice}</div>
      )}
      <IconButton
        icon="chevronRight"
        aria-label={nextLabel}
        data-testid="picker_next"
        className={styles.step}
        onPress={onNext}
      />
    </div>
  )
}
