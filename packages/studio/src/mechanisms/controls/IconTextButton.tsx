import type { ComponentProps, CSSProperties } from 'react'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../themes/TamaroIconName.ts'
import styles from './buttons.module.css'
import { type PressColors, pressStyle } from './pressStyle.ts'
import type { Press } from './usePreventDoublePress.ts'

interface Props extends Omit<ComponentProps<'button'>, 'onClick' | 'disabled'> {
  icon: TamaroIconName
  onPress: Press | undefined
  height: number
  background?: PressColors
  /** Takes the place of the outline. */
  decoration?: CSSProperties
}

export function IconTextButton({ icon, onPress, height, background, decoration, children, ...rest }: Props) {
  return (
    <button
      type="button"
      {...rest}
      className={styles.iconText}
      style={{ height, ...(decoration && { border: 0, ...decoration }), ...pressStyle(background) }}
      disabled={!onPress}
      onClick={() => onPress?.()}
    >
      <TamaroIcon icon={icon} height={16} />
      <span>{children}</span>
    </button>
  )
}
