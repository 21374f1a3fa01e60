/*
 * Sends the folder calls of the contract and reads their answers with the codecs declared here.
 * Each codec is held to its wire interface by `MembersOf`, so a member added there has to be added
 * here as well. Times come out as dates. Apart from `moveProject1`, the methods hand the decoded
 * answer to the caller.
 */
import {
  flag,
  integer,
  list,
  type MembersOf,
  number,
  optional,
  or,
  type ReadBy,
  record,
  text,
  textForm,
  time,
} from '@quavella/qutils/codecs'
import * as wire from '../contract/projects.ts'
import { type Sent, ServiceApi } from '../ServiceApi.ts'

const timeout = 30_000

const projectSearchSkeleton1 = record({
  id: text,
  parentId: optional(text),
  title: text,
  collaboratorNames: list(text),
  forkableByCode: text,
  owner: record({ id: integer }),
  lastUpdated: time,
  created: time,
} satisfies MembersOf<wire.ProjectSearchSkeleton1>)
export type ProjectSearchSkeleton1 = ReadBy<typeof projectSearchSkeleton1>

const folderSearchSkeleton1 = record({
  id: integer,
  name: text,
  projects: list(projectSearchSkeleton1),
} satisfies MembersOf<wire.FolderSearchSkeleton1>)
export type FolderSearchSkeleton1 = ReadBy<typeof folderSearchSkeleton1>

/**
 * More lenient than the wire type: only `created` has neither `optional` nor a fallback. A folder
 * without `projectIds` reads as one with an empty list, so callers can loop over it unchecked, but
 * they must expect `id` and `name` to be missing.
 */
const folderDto = record({
  id: optional(integer),
  name: optional(textForm),
  sortMode: optional(textForm),
  projectIds: or(list(text), []),
  created: time,
  allowRename: optional(flag),
  allowDelete: optional(flag),
  numberOfProjects: optional(number),
} satisfies MembersOf<wire.Folder>)
export type FolderDto = ReadBy<typeof folderDto>

const projectMoved = record({ sourceFolderId: optional(text) } satisfies MembersOf<wire.ProjectMoved>)

export class FoldersApi extends ServiceApi {
  getFolderSearchSkeleton1(): Promise<readonly FolderSearchSkeleton1[]> {
    return this.ask(wire.folderCalls.searchSkeleton, {}, list(folderSearchSkeleton1), { timeout })
  }

  createFolder1(name: string): Promise<FolderDto> {
    return this.ask(wire.folderCalls.create, { name }, folderDto, { timeout })
  }

  getFolder1(id: number): Promise<FolderDto> {
    // The one call here that is marked idempotent; creating, updating and moving change data.
    return this.ask(wire.folderCalls.folder, { id }, folderDto, { idempotent: true, timeout })
  }

  updateFolder1(
    folderId: number,
    changes: Omit<Sent<typeof wire.folderCalls.update.fields>, 'folderId'>,
  ): Promise<FolderDto> {
    // `changes` is spread last and could replace the folder's id, which is why its type leaves
    // `folderId` out.
    return this.ask(wire.folderCalls.update, { folderId, ...changes }, folderDto, { timeout })
  }

  async moveProject1(id: string, destinationFolderId: string): Promise<void> {
    // The answer is still read by the codec before it is dropped, so a malformed one rejects the
    // promise. The destination is a text of digits, unlike the numeric ids of the other methods.
    await this.ask(wire.folderCalls.moveProject, { id, destinationFolderId }, projectMoved, { timeout })
  }
}
