import type { ColorToken, ThemeSet } from './tamaroTokens.ts'

export interface Tint {
  /** Wins over the token. */
  color?: string | undefined
  /** `textBase` when absent. */
  token?: ColorToken | undefined
  themeSet?: ThemeSet | undefined
}

/** The variable of tokens.css that holds a colour. */
export const variableOf = (token: ColorToken) =>
  `var(--${token.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)})`

export const tinted = ({ color, token = 'textBase', themeSet }: Tint) => ({
  'data-theme-set': themeSet,
  style: { color: color ?? variableOf(token) },
})
