import { countryOf } from './countries.ts'

const localPart = String.raw`(?:[^\s@"<>()[\]\\.,;:]+(?:\.[^\s@"<>()[\]\\.,;:]+)*|"[^"]+")`
const domain = String.raw`(?:\[\d{1,3}(?:\.\d{1,3}){3}\]|(?:[A-Za-z\d-]+\.)+[A-Za-z]{2,})`
const address = new RegExp(`^${localPart}@${domain}$`)

const passwordRules: readonly [broken: RegExp, message: string][] = [
  [/^$/, 'Enter password.'],
  [/^.{1,7}$/su, 'At least eight characters.'],
  [/\s/, 'May not contain spaces.'],
  [/^[^a-z]*$/i, 'At least one letter.'],
  [/^\D*$/, 'At least one number.'],
]

/** What is wrong with a password, as the app words it. */
const passwordError = (password: string): string | undefined =>
  passwordRules.find(([broken]) => broken.test(password))?.[1]

function isBirthDate(text: string): boolean {
  const date = new Date(`${text}T00:00Z`)
  const isDay = !Number.isNaN(date.getTime()) && date.toISOString().startsWith(`${text}T`)
  // Where the user lives it may already be tomorrow.
  return isDay && text >= '1900-01-01' && date.getTime() < Date.now() + 14 * 60 * 60 * 1000
}

/** The errors of the fields that break a rule. */
export function signupErrors(fields: {
  readonly email: string
  readonly password: string
  readonly countryCode: string
  readonly birthDate: string
}): Record<string, string[]> {
  const errors = {
    email: address.test(fields.email.trim()) ? undefined : 'Enter valid email.',
    password: passwordError(fields.password),
    countryCode: countryOf(fields.countryCode) ? undefined : 'There is no such country.',
    birthDate: isBirthDate(fields.birthDate) ? undefined : 'A date from 1900 until today is expected.',
  }
  return Object.fromEntries(
    Object.entries(errors).flatMap(([name, message]) => (message ? [[name, [message]]] : [])),
  )
}
