/*
 * Resolves the whole token table once for light and once for dark when the module loads, so that a
 * painter reads a property instead of looking up a token each time.
 */
import type { Brightness } from './tamaroColor.ts'
import { type Shade, type ThemeSet, type TokenOf, tamaroTokens } from './tamaroTokens.ts'

/** All colours for code that paints: `colors.base.textBase`. */
export type ThemeColors = {
  readonly [Set in ThemeSet]: { readonly [Token in TokenOf<Set>]: string }
}

/**
 * Shades are pairs with light at 0 and dark at 1; a single string serves both.
 */
const shadesOf = (index: 0 | 1) =>
  Object.fromEntries(
    Object.entries(tamaroTokens).map(([set, colors]) => [
      set,
      Object.fromEntries(
        Object.entries<Shade>(colors).map(([token, shade]) => [
          token,
          typeof shade === 'string' ? shade : shade[index],
        ]),
      ),
    ]),
  ) as ThemeColors

export const themeColors: Readonly<Record<Brightness, ThemeColors>> = {
  light: shadesOf(0),
  dark: shadesOf(1),
}
