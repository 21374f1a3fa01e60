import type { ComponentProps, CSSProperties } from 'react'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../themes/TamaroIconName.ts'
import type { ColorToken, ThemeSet } from '../themes/tamaroTokens.ts'
import styles from './buttons.module.css'
import { type PressColors, pressStyle } from './pressStyle.ts'
import { Tooltip } from './Tooltip.tsx'
import type { Press } from './usePreventDoublePress.ts'

export interface RoundIconButtonProps extends Omit<ComponentProps<'button'>, 'onClick' | 'disabled'> {
  icon: TamaroIconName
  /** The button is disabled without one. */
  onPress: Press | undefined
  /** For the icon. */
  themeSet?: ThemeSet | undefined
  background?: PressColors | undefined
  /** Takes the place of the round outline. */
  decoration?: CSSProperties | undefined
  /** Also the button's name for screen readers. */
  tooltip?: string | undefined
  width?: number
  height?: number
  iconPadding?: CSSProperties['padding']
  disabledToken?: ColorToken
}

export function RoundIconButton({
  icon,
  onPress,
  themeSet,
  background,
  decoration,
  tooltip,
  width = 44,
  height = 44,
  iconPadding,
  disabledToken = 'essentialSubdued',
  className = '',
  style,
  ...rest
}: RoundIconButtonProps) {
  const outline = decoration ? { border: 0, ...decoration } : { borderRadius: height / 2 }
  const button = (
    <button
      type="button"
      aria-label={tooltip}
      {...rest}
      className={`${styles.round} ${className}`}
      style={{ width, height, padding: iconPadding, ...outline, ...pressStyle(background), ...style }}
      disabled={!onPress}
      onClick={() => onPress?.()}
    >
      <TamaroIcon icon={icon} width={18} themeSet={themeSet} token={onPress ? 'textBase' : disabledToken} />
    </button>
  )
  return tooltip ? <Tooltip text={tooltip}>{button}</Tooltip> : button
}
