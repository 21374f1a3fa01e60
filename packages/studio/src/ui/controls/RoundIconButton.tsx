/*
 * Draws an icon in a button of fixed size, round unless a decoration is given, and wraps it in a
 * Tooltip if there is a text for one. Whether onPress is there decides the colour of the icon, and
 * in Pressable whether the button is disabled.
 */
import type { CSSProperties } from 'react'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../themes/TamaroIconName.ts'
import type { ColorToken, ThemeSet } from '../themes/tamaroTokens.ts'
import styles from './buttons.module.css'
import { Pressable, type PressableProps } from './Pressable.tsx'
import { type PressColors, pressStyle } from './pressStyle.ts'
import { Tooltip } from './Tooltip.tsx'

export interface RoundIconButtonProps extends PressableProps {
  icon: TamaroIconName
  /** In pixels. */
  iconWidth?: number
  /** For the icon. */
  themeSet?: ThemeSet | undefined
  /**
   * Colour of the icon while there is an onPress; without one, disabledToken is used.
   */
  token?: ColorToken
  background?: PressColors | undefined
  /** Takes the place of the round outline. */
  decoration?: CSSProperties | undefined
  /** Also the button's name for screen readers. */
  tooltip?: string | undefined
  /**
   * Both in pixels, 44 by default.
   */
  width?: number
  height?: number
  iconPadding?: CSSProperties['padding']
  disabledToken?: ColorToken
}

export function RoundIconButton({
  icon,
  iconWidth = 18,
  onPress,
  themeSet,
  token = 'textBase',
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
  // Half the height makes the ends round: 44 gives a radius of 22. A decoration gets no radius
  // from here and has to bring its own.
  const outline = decoration ? { border: 0, ...decoration } : { borderRadius: height / 2 }
  // The order of the spreads counts: an aria-label in the rest replaces the tooltip as name, and
  // the caller's style wins over size, outline and press colours.
  const button = (
    <Pressable
      aria-label={tooltip}
      {...rest}
      className={`${styles.round} ${className}`}
      style={{ width, height, padding: iconPadding, ...outline, ...pressStyle(background), ...style }}
      onPress={onPress}
    >
      <TamaroIcon icon={icon} width={iconWidth} themeSet={themeSet} token={onPress ? token : disabledToken} />
    </Pressable>
  )
  return tooltip ? <Tooltip text={tooltip}>{button}</Tooltip> : button
}
