import { isEmailAddress, passwordFault } from '@quavella/qv_api_client/contract/signupRules'
import { t } from '../../../i18n/strings.ts'

/** What is wrong with the address of a new account. */
export function emailError(email: string): string | undefined {
  if (!email) return t.user.signup.enterEmail
  return isEmailAddress(email) ? undefined : t.user.signup.enterValidEmail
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
  return fault && messages[fault]
}
