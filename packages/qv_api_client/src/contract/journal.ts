import type { JsonObject } from '@quavella/qutils/json'
import type { UserDto } from './account.ts'

export const journalPaths = {
  entries: '/api/projectjournals/:projectId/entries',
  save: '/api/projectjournals/:projectId/wrappedEntries',
} as const

export const snapshotPaths = {
  list: '/api/projectsnapshots/:projectId',
  latestData: '/api/projectsnapshots/:projectId/data/latest',
  makeLatest: '/api/projectsnapshots/:projectId/latest',
} as const

export const mixPaths = {
  trigger: '/api/project/triggerMix/',
  download: '/download2/:projectId/',
  file: '/mixes/:projectId/:number.:format',
} as const

/** Asks for the newest `count` entries of the range, both ends included; they come in ascending order. */
export interface EntriesQuery {
  readonly minSequenceNo: number
  readonly maxSequenceNo: number
  readonly count: number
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

export interface NewEntry {
  readonly projectId: string
  readonly sequenceNo: number
  readonly opData: string
  readonly clientUuid: string
  readonly name: string
  /** Must be the session's user. */
  readonly externalUserId: number
}

export interface SaveEntries {
  /** The id of the sender's realtime connection, which the saved entries are not sent to. */
  readonly connectionKey: string
  readonly entries: readonly NewEntry[]
  readonly publish: boolean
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

/** The service answers at most the newest one of the range. */
export interface SnapshotsQuery {
  readonly minSequenceNo: number
  readonly maxSequenceNo: number
  readonly count: 1
}

export interface SnapshotInfo {
  readonly creator?: UserDto | null
  readonly description?: string | null
  readonly createdAt: number
  readonly projectId: string
  readonly sequenceNo: number
  readonly name?: string | null
}

export interface LatestSnapshotQuery {
  readonly maxSequenceNo: number
}

export interface SnapshotData {
  readonly projectId: string
  readonly sequenceNo: number
  /** The stored project as JSON text. */
  readonly data: string
}

export type MixFormat = 'wav' | 'ogg' | 'mp3'

export interface TriggerMixForm {
  readonly id: string
}

export interface MixDownloadQuery {
  readonly format: MixFormat
}

export interface MixDownload {
  readonly url: string
  readonly headers: Readonly<Record<string, never>>
}
