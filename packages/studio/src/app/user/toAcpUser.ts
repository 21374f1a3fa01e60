/*
 * Turns the service's user into the store's, with the creation date as milliseconds and the
 * country as its code alone.
 */
import { User } from '@quavella/acp/user/UserState'
import type { User1 } from '@quavella/qv_api_client/users/User1'

/** The user as the store holds them. */
export function toAcpUser({ id, country, created, ...user }: User1): User {
  // Only the id is indispensable: a missing creation date becomes the present moment, a missing
  // country an empty code.
  if (id === undefined) throw new TypeError('The signed-in user has no id')
  return new User({
    id,
    username: user.username,
    educational: user.educational,
    fullName: user.fullName,
    shortName: user.shortName,
    lastName: user.lastName,
    profileIcon: user.profileIcon,
    created: created?.getTime() ?? Date.now(),
    countryCode: country?.code ?? '',
    roles: user.roles,
    aadcRestricted: user.aadcRestricted,
    activated: user.activated,
  })
}
