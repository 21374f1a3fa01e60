import { longestLine } from '@quavella/qv_api_client/contract/fields'
import { isEmailAddress, longestAddress, passwordFault } from '@quavella/qv_api_client/contract/signupRules'
import { t } from '../../../i18n/strings.ts'

/** What the service would not take, whatever it means. */
const lengthError = (text: string, limit: number): string | undefined =>
  text.length > limit ? t.user.signup.tooLong({ limit }) : undefined

/** What is wrong with a name or a password that somebody has already; `missing` says that there is none. */
export const entryError = (text: string, missing: string): string | undefined =>
  text ? lengthError(text, longestLine) : missing

/** What is wrong with the address of a new account. */
export function emailError(email: string): string | undefined {
  if (!email) return t.user.signup.enterEmail
  return (
    lengthError(email, longestAddress) ?? (isEmailAddress(email) ? undefined : t.user.signup.enterValidEmail)
  )
}

/** What is wrong with the password of a new account. */
export function passwordError(password: string): string | undefined {
  const { pwEnter, pwMinChars, pwNoSpaces, pwOneLetter, pwOneNumber } = t.user.signup
  const messages = {
    empty: pwEnter,
    short: pwMinChars,
    spaced: pwNoSpaces,
    withoutLetter: pwOneLetter,
    withoutNumber: pwOneNumber,
  }
  const fault = passwordFault(password)
  return fault ? messages[fault] : lengthError(password, longestLine)
}
