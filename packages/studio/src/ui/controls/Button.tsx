/*
 * Turns two looks and two sizes into the class, height, theme set and icon of an `AsyncButton`,
 * which handles the presses. Callers name an icon instead of passing an element.
 */
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../themes/TamaroIconName.ts'
import type { ThemeSet } from '../themes/tamaroTokens.ts'
import { AsyncButton, type AsyncButtonProps } from './AsyncButton.tsx'
import styles from './buttons.module.css'

type ButtonSize = 'small' | 'standard'

/**
 * In pixels: the height of the button and the width of its icon.
 */
const sizes = { small: { height: 32, icon: 16 }, standard: { height: 44, icon: 20 } }

interface Props extends Omit<AsyncButtonProps, 'icon' | 'className'> {
  icon?: TamaroIconName | undefined
  primary?: boolean
  size?: ButtonSize
  themeSet?: ThemeSet | undefined
}

/**
 * The caller's `style` is spread after the height and can therefore override it.
 */
export function Button({ icon, primary = false, size = 'standard', themeSet, style, ...rest }: Props) {
  // The theme set of the button when the caller names none.
  const ownSet = primary ? 'primary' : 'secondaryBase'
  const { height, icon: iconWidth } = sizes[size]
  return (
    <AsyncButton
      {...rest}
      className={primary ? styles.primary : styles.secondary}
      style={{ height, ...style }}
      data-theme-set={themeSet ?? ownSet}
      icon={icon && <TamaroIcon icon={icon} width={iconWidth} themeSet={ownSet} />}
    />
  )
}
