/*
 * Puts an icon 16 pixels high before its children on a Pressable. The inline style is merged in
 * order: height, then the decoration, then what pressStyle makes of the background, so the later
 * part wins where two set the same property.
 */
import type { CSSProperties } from 'react'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../themes/TamaroIconName.ts'
import styles from './buttons.module.css'
import { Pressable, type PressableProps } from './Pressable.tsx'
import { type PressColors, pressStyle } from './pressStyle.ts'

interface Props extends PressableProps {
  icon: TamaroIconName
  height: number
  background?: PressColors
  /** Takes the place of the outline. */
  decoration?: CSSProperties
}

/**
 * A className or style in the rest is overridden, as both are set after it.
 */
export function IconTextButton({ icon, height, background, decoration, children, ...rest }: Props) {
  return (
    <Pressable
      {...rest}
      className={styles.iconText}
      style={{ height, ...(decoration && { border: 0, ...decoration }), ...pressStyle(background) }}
    >
      <TamaroIcon icon={icon} height={16} />
      <span>{children}</span>
    </Pressable>
  )
}
