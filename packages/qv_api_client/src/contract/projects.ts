/*
 * Declares the calls for projects and folders, each with its route, the codecs of the fields it
 * sends and, where `answers` is given, the type of its answer. The codecs check what is sent; the
 * interfaces below describe answers by type alone. `ProjectApi` and `FoldersApi` therefore read
 * the answers with codecs of their own, which `MembersOf` ties to these interfaces.
 */
import { integer, oneOf, only, optional, type ReadBy, text } from '@quavella/qutils/codecs'
import type { User1 } from './account.ts'
import { answers, get, post, put, remove } from './call.ts'
import { id, line } from './fields.ts'
import { commands } from './journal.ts'

const projectView = oneOf('detailed', 'my', 'mixStatus')
export type ProjectView = ReadBy<typeof projectView>

/**
 * One list serves twice: it checks the `sortMode` sent by `update`, and its type is that of
 * `Folder.sortMode`. A new mode is added here alone.
 */
const folderSortMode = oneOf('newest', 'oldest', 'title', 'created', 'user')
export type FolderSortMode = ReadBy<typeof folderSortMode>

export const projectCalls = {
  /** The app makes the id: 22 characters. The commands are those of the first journal entry. */
  create: post(
    '/api/project/createLiveCollaborationProject1/',
    { id, title: line, opData: commands },
    answers<{ readonly id: string }>(),
  ),
  project: get('/api/project/getProject1/', { id, view: projectView }, answers<Project1>()),
  rename: put('/api/project/renameProject1/', { id, title: line }),
  delete: remove('/api/project/deleteProject1/', { id }),
}

/**
 * Folder ids are integers in `folder` and `update`, but `moveProject` takes its destination as a
 * text of 1 to 15 digits: "42" passes, "" and "-1" don't. Fifteen digits stay below 2 ** 53, so
 * such a text still converts to a number exactly.
 */
export const folderCalls = {
  searchSkeleton: get(
    '/api/folder/getFolderSearchSkeleton1',
    {},
    answers<readonly FolderSearchSkeleton1[]>(),
  ),
  create: post('/api/folder/createFolder1', { name: line }, answers<Folder>()),
  folder: get('/api/folder/getFolder1', { id: integer }, answers<Folder>()),
  update: put(
    '/api/folder/updateFolder1',
    { folderId: integer, name: optional(line), sortMode: optional(folderSortMode) },
    answers<Folder>(),
  ),
  moveProject: post(
    '/api/folder/moveProject1',
    { id, destinationFolderId: only(text, 'a number in digits', (value) => /^\d{1,15}$/.test(value)) },
    answers<ProjectMoved>(),
  ),
}

/**
 * A type without a codec: `ProjectApi` reads the member with `textForm`, so nothing compares an
 * answer with these five values at run time.
 */
export type MixStatus = 'ready' | 'archived' | 'rendering' | 'failed' | 'none'

/** Times are milliseconds since the epoch. */
export interface Project1 {
  readonly id: string
  readonly version: 1
  readonly dataFormat: 3
  readonly title: string
  readonly mixStatus: MixStatus
  /** Seconds. */
  readonly mixDuration?: number | null
  /** A newer mix is on its way. */
  readonly isMixOutdated?: boolean
  readonly coverPhotoIconUrl?: string | null
  readonly privateDownloadAllowed: boolean
  readonly created: number
  readonly lastUpdated: number
  readonly owner: User1
}

export interface FolderSearchSkeleton1 {
  readonly id: number
  readonly name: string
  readonly projects: readonly ProjectSearchSkeleton1[]
}

export interface ProjectSearchSkeleton1 {
  readonly id: string
  readonly parentId?: string | null
  readonly title: string
  readonly collaboratorNames: readonly string[]
  readonly forkableByCode: string
  readonly owner: { readonly id: number }
  /**
   * Milliseconds since the epoch, like `created` here and in `Folder`; `FoldersApi` reads them
   * with the `time` codec.
   */
  readonly lastUpdated: number
  readonly created: number
}

export interface Folder {
  readonly id: number
  readonly name: string
  readonly sortMode: FolderSortMode
  /** In the order of the sort mode. */
  readonly projectIds: readonly string[]
  readonly created: number
  readonly allowRename: boolean
  readonly allowDelete: boolean
  readonly numberOfProjects: number
}

export interface ProjectMoved {
  /** A text, never a number. */
  readonly sourceFolderId?: string | null
}
