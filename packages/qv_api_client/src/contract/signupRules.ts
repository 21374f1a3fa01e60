const localPart = String.raw`(?:[^\s@"<>()[\]\\.,;:]+(?:\.[^\s@"<>()[\]\\.,;:]+)*|"[^"]+")`
const domain = String.raw`(?:\[\d{1,3}(?:\.\d{1,3}){3}\]|(?:[A-Za-z\d-]+\.)+[A-Za-z]{2,})`
const address = new RegExp(`^${localPart}@${domain}$`)

export const longestAddress = 254

/** Spaces around an address do no harm. */
export const isEmailAddress = (text: string): boolean => address.test(text.trim())

/** Characters. The app's texts say it in words, in each language: they follow it. */
export const shortestPassword = 8

/** What a password must not be, the first one first. */
const brokenRules = {
  empty: /^$/,
  short: new RegExp(`^.{1,${shortestPassword - 1}}$`, 'su'),
  spaced: /\s/,
  withoutLetter: /^[^a-z]*$/i,
  withoutNumber: /^\D*$/,
} as const

export type PasswordFault = keyof typeof brokenRules

export const passwordFault = (password: string): PasswordFault | undefined =>
  (Object.keys(brokenRules) as PasswordFault[]).find((fault) => brokenRules[fault].test(password))
