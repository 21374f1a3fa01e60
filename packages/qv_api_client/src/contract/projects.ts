import type { User1 } from './account.ts'

export const projectPaths = {
  create: '/api/project/createLiveCollaborationProject1/',
  project: '/api/project/getProject1/',
  rename: '/api/project/renameProject1/',
  delete: '/api/project/deleteProject1/',
} as const

export const folderPaths = {
  searchSkeleton: '/api/folder/getFolderSearchSkeleton1',
  create: '/api/folder/createFolder1',
  folder: '/api/folder/getFolder1',
  update: '/api/folder/updateFolder1',
  moveProject: '/api/folder/moveProject1',
} as const

export interface CreateProject {
  /** 22 characters, made by the app. */
  readonly id: string
  readonly title: string
  /** The commands of the first journal entry, as JSON text. */
  readonly opData: string
}

export interface ProjectId {
  readonly id: string
}

export type ProjectView = 'detailed' | 'my' | 'mixStatus'

export interface ProjectQuery {
  readonly id: string
  readonly view: ProjectView
}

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
  readonly coverPhotoIconUrl?: string | null
  readonly privateDownloadAllowed: boolean
  readonly created: number
  readonly lastUpdated: number
  readonly owner: User1
}

export interface RenameProject {
  readonly id: string
  readonly title: string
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
  readonly lastUpdated: number
  readonly created: number
}

export type FolderSortMode = 'newest' | 'oldest' | 'title' | 'created' | 'user'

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

export interface CreateFolder {
  readonly name: string
}

export interface FolderQuery {
  readonly id: number
}

export interface UpdateFolder {
  readonly folderId: number
  readonly name?: string
  readonly sortMode?: string
}

export interface MoveProject {
  readonly id: string
  /** The folder's id in decimal digits. */
  readonly destinationFolderId: string
}

export interface ProjectMoved {
  /** A text, never a number. */
  readonly sourceFolderId?: string | null
}
