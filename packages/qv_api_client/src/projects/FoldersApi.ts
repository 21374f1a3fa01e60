import type { RequestOptions } from '@quavella/qapirequest/HttpClient'
import {
  type Codec,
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
import { ServiceApi } from '../ServiceApi.ts'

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
    return this.ask(wire.folderPaths.searchSkeleton, list(folderSearchSkeleton1))
  }

  createFolder1(name: string): Promise<FolderDto> {
    return this.send('POST', wire.folderPaths.create, { name } satisfies wire.CreateFolder, folderDto)
  }

  getFolder1(id: number): Promise<FolderDto> {
    return this.ask(wire.folderPaths.folder, folderDto, { queryParams: { id }, idempotent: true })
  }

  updateFolder1(folderId: number, changes: Omit<wire.UpdateFolder, 'folderId'>): Promise<FolderDto> {
    const update = { folderId, ...changes } satisfies wire.UpdateFolder
    return this.send('PUT', wire.folderPaths.update, update, folderDto)
  }

  async moveProject1(id: string, destinationFolderId: string): Promise<void> {
    const move = { id, destinationFolderId } satisfies wire.MoveProject
    await this.send('POST', wire.folderPaths.moveProject, move, projectMoved)
  }

  private send<Answer>(method: string, path: string, body: object, answer: Codec<Answer>): Promise<Answer> {
    return this.ask(path, answer, { method, sendData: JSON.stringify(body) })
  }

  protected override ask<Answer>(
    path: string,
    answer: Codec<Answer>,
    options?: RequestOptions,
  ): Promise<Answer> {
    return super.ask(path, answer, { ...options, timeout: 30_000 })
  }
}
