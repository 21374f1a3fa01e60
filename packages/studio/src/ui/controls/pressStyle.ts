import type { CSSProperties } from 'react'

/** Colours of a button at rest and while it is pressed, as CSS writes them. */
export type PressColors = readonly [resting: string, pressed: string]

export const pressStyle = (colors: PressColors | undefined) =>
  colors && ({ '--resting': colors[0], '--hovered': colors[0], '--pressed': colors[1] } as CSSProperties)
