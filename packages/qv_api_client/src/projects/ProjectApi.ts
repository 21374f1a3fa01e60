/*
 * Fetches a project's description and saves transcripts. Fetching goes through `ask` with the
 * codec `project1`; saving goes through `saveText`, inherited from `ContentApi`, with a retry
 * policy fixed here.
 */
import { ForeverRetry } from '@quavella/qapirequest/Retry'
import {
  type Codec,
  flag,
  integer,
  type MembersOf,
  number,
  optional,
  type ReadBy,
  record,
  textForm,
  time,
} from '@quavella/qutils/codecs'
import { ContentApi, type SaveOptions } from '../content/ContentApi.ts'
import { contentCalls } from '../contract/content.ts'
import * as wire from '../contract/projects.ts'
import { user1 } from '../users/User1.ts'

/**
 * Only a literal false reads as false; undefined, null or 0 give true. So a download counts as
 * allowed unless the service denies it outright.
 */
const unlessFalse: Codec<boolean> = { write: (value) => value, read: (json) => json !== false }

/**
 * Nearly all members are optional, though the wire type requires most of them, so callers must
 * handle their absence.
 */
const project1 = record({
  id: textForm,
  version: optional(integer),
  dataFormat: optional(integer),
  title: optional(textForm),
  mixStatus: optional(textForm),
  /** Seconds. */
  mixDuration: optional(number),
  isMixOutdated: optional(flag),
  coverPhotoIconUrl: optional(textForm),
  privateDownloadAllowed: unlessFalse,
  created: optional(time),
  lastUpdated: optional(time),
  owner: optional(user1),
} satisfies MembersOf<wire.Project1>)
type Project1 = ReadBy<typeof project1>

export class ProjectApi extends ContentApi {
  getProject1(id: string, view: wire.ProjectView = 'detailed'): Promise<Project1> {
    return this.ask(wire.projectCalls.project, { id, view }, project1, { timeout: 30_000 })
  }

  /** Registers the transcript with the client id; gives its server id. */
  saveTranscript1(
    projectId: string,
    json: string,
    clientId: string,
    options: Omit<SaveOptions, 'retry'> = {},
  ): Promise<string> {
    const file = { projectId, clientId, json, name: 'transcript.tra' }
    // `retry` comes after the spread, so it wins over anything in `options`, whose type leaves it
    // out too.
    return this.saveText(contentCalls.saveTranscript, file, { ...options, retry: new ForeverRetry() })
  }
}
