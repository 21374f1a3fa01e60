import { type CSSProperties, type ReactNode, useId } from 'react'
import { AsyncButton } from '../controls/AsyncButton.tsx'
import type { Press } from '../controls/usePreventDoublePress.ts'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import styles from './ListRow.module.css'

interface Props {
  title: ReactNode
  subtitle?: ReactNode
  /** Icons, pictures or buttons before the title. */
  start?: ReactNode
  /** Icons, texts or buttons at the end of the row. */
  end?: ReactNode
  /** What a press does that meets none of the row's own buttons. */
  onPress?: Press | undefined
  /** As for an `AsyncButton`, but 0 when absent. */
  minimumDuration?: number
  /** The row stands out: it plays, or is in use. */
  selected?: boolean
  /** Makes the row one of several choices, with a mark at its end. */
  checked?: boolean
  /** For screen readers, where the texts are not enough. */
  'aria-label'?: string
  'data-testid'?: string
  className?: string
  style?: CSSProperties
}

/** A row of a list. Texts that don't fit are cut. */
export function ListRow({
  title,
  subtitle,
  start,
  end,
  onPress,
  minimumDuration = 0,
  selected,
  checked,
  'aria-label': label,
  className = '',
  ...rest
}: Props) {
  const id = useId()
  const isChoice = checked !== undefined
  return (
    <div {...rest} className={`${styles.row} ${className}`} data-selected={selected || undefined}>
      {onPress && (
        // Below the texts, not around them: a button can't hold other buttons.
        <AsyncButton
          className={styles.press}
          role={isChoice ? 'radio' : undefined}
          aria-checked={checked}
          aria-current={selected}
          aria-label={label}
          aria-labelledby={label ? undefined : id}
          minimumDuration={minimumDuration}
          onPress={onPress}
        />
      )}
      {start}
      <div id={id} className={styles.texts} aria-hidden={onPress && true}>
        <div className={styles.title} dir="auto">
          {title}
        </div>
        {subtitle && (
          <div className={styles.subtitle} dir="auto">
            {subtitle}
          </div>
        )}
      </div>
      {end}
      {isChoice && <span className={styles.mark}>{checked && <TamaroIcon icon="ok" width={16} />}</span>}
    </div>
  )
}
