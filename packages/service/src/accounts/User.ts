import type { User1, UserDto } from '@quavella/qv_api_client/contract/account'
import { countryOf } from './countries.ts'

export interface User {
  readonly id: number
  readonly username: string
  /** Empty for those who came from a learning platform. */
  readonly email: string
  readonly firstName: string
  readonly lastName: string
  /** ISO 3166, two letters. */
  readonly country: string
  readonly locale: string
  readonly created: number
}

/** The columns that make a `User`, for a query that names the table `users`. */
export const userColumns = `users.id, users.username,
  iif(users.email LIKE '%@%', users.email, '') AS email, users.first_name AS firstName,
  users.last_name AS lastName, users.country, users.locale, users.created`

const profileIcon = (id: number, origin: string) => `${origin}/user-assets/avatar/${id}.svg`

/** The user as others see them; `origin` is that of the request. */
export function describeUser(user: User, origin: string): User1 {
  const { id, username, firstName, lastName, country, locale, created } = user
  return {
    id,
    username,
    fullName: `${firstName} ${lastName}`.trim(),
    shortName: firstName,
    lastName,
    profileIcon: profileIcon(id, origin),
    educational: false,
    roles: [],
    aadcRestricted: false,
    country: countryOf(country) ?? null,
    created,
    email: '',
    activated: true,
    features: [],
    locale,
  }
}

/** The user as they see themselves. */
export const describeSelf = (user: User, origin: string): User1 => ({
  ...describeUser(user, origin),
  email: user.email,
  // Without the first every log-in ends in the web pages; without the second nobody finds the way back from them.
  features: ['allowNativeStudio', 'showMobileNativeOptInBanner'],
})

/** The user as the author of something. */
export const describeAuthor = (
  { id, username, firstName, lastName }: Pick<User, 'id' | 'username' | 'firstName' | 'lastName'>,
  origin: string,
): UserDto => ({ id, username, firstName, lastName, profileIcon: profileIcon(id, origin) })
