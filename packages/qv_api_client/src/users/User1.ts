/*
 * Builds the codecs that turn account JSON into users and studio details, and derives the types
 * from them. Members wrapped in `or` get a stand-by value when null or missing, while `optional`
 * ones become undefined. `satisfies MembersOf` makes a name that the wire type lacks a compile
 * error.
 */
import {
  flag,
  integer,
  list,
  type MembersOf,
  optional,
  or,
  type ReadBy,
  record,
  text,
  textForm,
  time,
} from '@quavella/qutils/codecs'
import type * as wire from '../contract/account.ts'

const country = record({ name: text, code: text } satisfies MembersOf<wire.Country>)
const educationalAccount = record({ id: optional(integer), name: optional(text) })

/** A user as the account services, members and owners have it. */
export const user1 = record({
  id: optional(integer),
  username: or(textForm, ''),
  fullName: or(textForm, ''),
  shortName: or(textForm, ''),
  lastName: or(textForm, ''),
  profileIcon: textForm,
  educational: or(flag, false),
  roles: or(list(text), []),
  educationalAccountMembership: optional(record({ account: optional(educationalAccount) })),
  // Who is not known to be old enough is protected.
  aadcRestricted: or(flag, true),
  country: optional(country),
  created: optional(time),
  email: optional(textForm),
  activated: optional(flag),
  features: optional(list(text)),
  locale: optional(textForm),
} satisfies MembersOf<wire.User1>)
export type User1 = ReadBy<typeof user1>

/**
 * Nests `user1`, so its fallbacks hold here too. A null user reads as undefined, not as a user
 * made of fallbacks.
 */
export const studioUserDetails1 = record({
  user: optional(user1),
  experimentSessionId: optional(text),
} satisfies MembersOf<wire.StudioUserDetails>)
export type StudioUserDetails1 = ReadBy<typeof studioUserDetails1>
