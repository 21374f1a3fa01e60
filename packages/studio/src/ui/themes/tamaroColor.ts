import { type Shade, type ThemeSet, type TokenOf, tamaroTokens } from './tamaroTokens.ts'

export type Brightness = 'light' | 'dark'

const prefersDark = globalThis.matchMedia?.('(prefers-color-scheme: dark)')

/** Reads the element's styles: a painter asks once for each frame, not for each colour. */
export function brightnessOf(position: Element): Brightness {
  const schemes = getComputedStyle(position).colorScheme
  const dark = schemes.includes('dark') && (!schemes.includes('light') || prefersDark?.matches)
  return dark ? 'dark' : 'light'
}

/** Calls back before the next frame is shown when light may have turned dark. Answers how to stop. */
export function onThemeChange(listener: () => void): () => void {
  const choice = new MutationObserver(listener)
  choice.observe(document.documentElement, { attributeFilter: ['style'] })
  prefersDark?.addEventListener('change', listener)
  return () => {
    choice.disconnect()
    prefersDark?.removeEventListener('change', listener)
  }
}

function lookUp<Set extends ThemeSet>(token: TokenOf<Set>, set: Set): Shade {
  const colors: Partial<Record<PropertyKey, Shade>> = tamaroTokens[set]
  const color = colors[token]
  if (color) return color
  throw new Error(`Color for token ColorToken.${String(token)} in theme set ThemeSet.${set} is not defined.`)
}

/** A colour for code that paints. */
export function tamaroColor<Set extends ThemeSet = 'base'>(
  position: Element | Brightness,
  token: TokenOf<Set>,
  themeSet?: Set,
): string {
  const color = lookUp(token, themeSet ?? ('base' as Set))
  if (typeof color === 'string') return color
  const brightness = typeof position === 'string' ? position : brightnessOf(position)
  return color[brightness === 'dark' ? 1 : 0]
}

/** A colour for an element's style, where another theme set than the element's own is wanted. */
export function themedColor<Set extends ThemeSet>(token: TokenOf<Set>, themeSet: Set): string {
  const color = lookUp(token, themeSet)
  return typeof color === 'string' ? color : `light-dark(${color.join(', ')})`
}
