import { integer, list, object, optional, text } from '@quavella/qutils/codecs'
import type * as wire from '../contract/journal.ts'
import { encoded, type MembersOf, type ReadBy, record, time } from '../record.ts'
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
