import type { ComponentProps } from 'react'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import styles from './buttons.module.css'
import type { Press } from './usePreventDoublePress.ts'

interface Props extends Omit<ComponentProps<'button'>, 'onClick' | 'disabled'> {
  onPress: Press | undefined
}

/** Adds something to a row of round things. */
export const DottedRoundIconButton = ({ onPress, ...rest }: Props) => (
  <button type="button" {...rest} className={styles.dotted} disabled={!onPress} onClick={() => onPress?.()}>
    <svg className={styles.outline} width="40" height="40" aria-hidden="true">
      <circle cx="20" cy="20" r="19.5" />
    </svg>
    <TamaroIcon icon="add" width={16} token="textSubdued" />
  </button>
)
