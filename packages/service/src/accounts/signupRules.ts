/*
 * Checks the fields of a sign-up and answers messages by field name, each in a list; an empty
 * object means that nothing is wrong. One table holds a rule for each field, and a rule answers a
 * message or undefined.
 */
import { hour } from '@quavella/qutils/durations'
import {
  isEmailAddress,
  type PasswordFault,
  passwordFault,
  shortestPassword,
} from '@quavella/qv_api_client/contract/signupRules'
import { countryOf } from './countries.ts'

const length = `At least ${shortestPassword} characters`
export const passwordHint = `${length}, with a letter and a number, and without spaces.`

/** Much as the app words them. */
const passwordMessages: Readonly<Record<PasswordFault, string>> = {
  empty: 'Enter password.',
  short: `${length}.`,
  spaced: 'May not contain spaces.',
  withoutLetter: 'At least one letter.',
  withoutNumber: 'At least one number.',
}

/** What is wrong with a password. */
function passwordError(password: string): string | undefined {
  const fault = passwordFault(password)
  return fault && passwordMessages[fault]
}

function isBirthDate(text: string): boolean {
  // Read as midnight in UTC, so that the machine's time zone can't shift the day.
  const date = new Date(`${text}T00:00Z`)
  // The order matters, as toISOString throws for an invalid date. Comparing the text refuses days
  // that were rolled over, such as 2001-02-30 becoming March 2, and forms other than YYYY-MM-DD,
  // on which the comparison of strings with 1900-01-01 relies.
  const isDay = !Number.isNaN(date.getTime()) && date.toISOString().startsWith(`${text}T`)
  // Where the user lives it may already be tomorrow.
  return isDay && text >= '1900-01-01' && date.getTime() < Date.now() + 14 * hour
}

const rules = {
  email: (text: string) => (isEmailAddress(text) ? undefined : 'Enter valid email.'),
  password: passwordError,
  countryCode: (code: string) => (countryOf(code) ? undefined : 'There is no such country.'),
  birthDate: (date: string) => (isBirthDate(date) ? undefined : 'A date from 1900 until today is expected.'),
}

/** The errors of those fields that break a rule. */
export function signupErrors(
  fields: {
    readonly [Name in keyof typeof rules]?: string
  },
): Record<string, string[]> {
  const names = Object.keys(rules) as (keyof typeof rules)[]
  return Object.fromEntries(
    names.flatMap((name) => {
      // A field that is left out breaks no rule, but an empty text is checked.
      const message = fields[name] === undefined ? undefined : rules[name](fields[name])
      return message ? [[name, [message]]] : []
    }),
  )
}
