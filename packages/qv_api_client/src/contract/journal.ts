import {
  flag,
  integer,
  list,
  listUpTo,
  object,
  oneOf,
  only,
  optional,
  or,
  type ReadBy,
  record,
  text,
  textUpTo,
} from '@quavella/qutils/codecs'
import { isDeeper, type JsonObject } from '@quavella/qutils/json'
import type { UserDto } from './account.ts'
import { answers, type Content, get, post, postForm } from './call.ts'
import { id, line, longestLine } from './fields.ts'

/** The service takes and gives no more entries at once. */
export const entriesAtOnce = 1000

/** The commands of a journal entry stay a text on their way and in the service. */
export const commands = only(text, 'the JSON text of a list of objects', (value) => {
  try {
    return !isDeeper(list(object).read(JSON.parse(value)))
  } catch {
    return false
  }
})

const newEntry = record({
  projectId: id,
  /** Passed over: the service numbers the entries itself. */
  sequenceNo: or(integer, 0),
  opData: commands,
  clientUuid: id,
  /** Says what was done, and to what: the name of that alone may fill a line. */
  name: textUpTo(2 * longestLine),
  /** Must be the session's user. */
  externalUserId: integer,
})
export type NewEntry = ReadBy<typeof newEntry>

export const journalCalls = {
  /**
   * Answers the newest `count` entries of the range, both ends included, in ascending order. Of long ones it may be fewer,
   * but never none.
   */
  entries: get(
    '/api/projectjournals/:projectId/entries',
    {
      projectId: id,
      minSequenceNo: integer,
      maxSequenceNo: integer,
      count: only(
        integer,
        `a number from 1 to ${entriesAtOnce}`,
        (count) => count >= 1 && count <= entriesAtOnce,
      ),
    },
    answers<readonly Entry[]>(),
  ),
  save: post(
    '/api/projectjournals/:projectId/wrappedEntries',
    {
      projectId: id,
      /** The id of the sender's realtime connection, which the saved entries are not sent to. */
      connectionKey: line,
      entries: listUpTo(entriesAtOnce, newEntry),
      publish: flag,
    },
    answers<readonly Entry[]>(),
  ),
}

export const snapshotCalls = {
  /** Answers at most the newest one of the range. */
  list: get(
    '/api/projectsnapshots/:projectId',
    { projectId: id, minSequenceNo: integer, maxSequenceNo: integer, count: oneOf(1) },
    answers<readonly SnapshotInfo[]>(),
  ),
  /** While there is none, callers may have null in place of a 404, which browsers report as an error. */
  latestData: get(
    '/api/projectsnapshots/:projectId/data/latest',
    { projectId: id, maxSequenceNo: integer, orNull: optional(oneOf(1)) },
    answers<SnapshotData | null>(),
  ),
  makeLatest: post('/api/projectsnapshots/:projectId/latest', { projectId: id }),
}

export const mixFormats = ['wav', 'ogg', 'mp3'] as const
export type MixFormat = (typeof mixFormats)[number]
const mixFormat = oneOf(...mixFormats)

export const mixCalls = {
  trigger: postForm('/api/project/triggerMix/', { id }),
  download: get('/download2/:projectId/', { projectId: id, format: mixFormat }, answers<MixDownload>()),
  file: get(
    '/mixes/:projectId/:number.:format',
    { projectId: id, number: integer, format: mixFormat },
    answers<Content>(),
  ),
}

export interface Entry {
  readonly projectId: string
  /** From 1, without gaps in a project. */
  readonly sequenceNo: number
  readonly clientUuid: string
  /** The JSON text of a list of commands. */
  readonly opData: string
  /** Milliseconds since the epoch. */
  readonly createdAt: number
  readonly acknowledgedAt: number
  readonly name: string
  readonly user: UserDto
}

/** Names of the messages on a project's realtime channel. */
export type JournalMessageName = 'journal_entry' | 'resync'

/** The data of a "journal_entry" message. */
export interface PublishedEntry {
  /** The entry's `clientUuid`. */
  readonly id: string
  readonly originator: { readonly userId: number; readonly name: string }
  readonly name: string
  readonly ops: readonly JsonObject[]
  readonly sequenceNumber: number
  /** ISO 8601. */
  readonly locallyCreated: string
}

export interface SnapshotInfo {
  readonly creator?: UserDto | null
  readonly description?: string | null
  readonly createdAt: number
  readonly projectId: string
  readonly sequenceNo: number
  readonly name?: string | null
}

export interface SnapshotData {
  readonly projectId: string
  readonly sequenceNo: number
  /** The stored project as JSON text. */
  readonly data: string
}

export interface MixDownload {
  readonly url: string
  readonly headers: Readonly<Record<string, never>>
}
