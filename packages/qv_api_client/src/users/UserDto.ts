import { integer, type MembersOf, optional, record, text } from '@quavella/qutils/codecs'
import type * as wire from '../contract/account.ts'

/** The author of a journal entry or a snapshot. */
export const userDto = record({
  id: optional(integer),
  username: optional(text),
  firstName: optional(text),
  lastName: optional(text),
  profileIcon: optional(text),
} satisfies MembersOf<wire.UserDto>)
