import {
  encoded,
  integer,
  list,
  type MembersOf,
  object,
  optional,
  type ReadBy,
  record,
  text,
  time,
} from '@quavella/qutils/codecs'
import type * as wire from '../contract/journal.ts'
import { userDto } from '../users/UserDto.ts'

/** An entry as the service keeps it. */
export const journalEntryDto = record({
  user: optional(userDto),
  /** The commands in their journal form. */
  opData: encoded(list(object)),
  createdAt: time,
  acknowledgedAt: time,
  projectId: text,
  sequenceNo: integer,
  clientUuid: text,
  name: text,
} satisfies MembersOf<wire.Entry>)
export type JournalEntryDto = ReadBy<typeof journalEntryDto>
