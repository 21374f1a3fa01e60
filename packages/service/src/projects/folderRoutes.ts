/*
 * Answers the API's calls about folders for the signed-in user. Each handler passes on that user's
 * id, and a folder named in a request goes through `folders.open`, so another user's folder is
 * refused like one that does not exist.
 */
import { folderCalls as calls } from '@quavella/qv_api_client/contract/projects'
import { answering } from '../requests/answering.ts'
import type { Folders } from './Folders.ts'
import type { Projects } from './Projects.ts'

interface FolderParts {
  readonly folders: Folders
  readonly projects: Projects
}

function describe(folderId: number, userId: number, { folders }: FolderParts) {
  const folder = folders.open(folderId, userId)
  const projectIds = folders.projectIds(folder, userId)
  return {
    ...folder,
    projectIds,
    numberOfProjects: projectIds.length,
    allowRename: true,
    allowDelete: false,
  }
}

const answer = answering<FolderParts>()

export const folderRoutes = [
  answer(calls.searchSkeleton, async (_, { user }, { folders }) => folders.overview(user.id)),

  answer(calls.create, async ({ name }, { user }, parts) =>
    describe(parts.folders.create(user.id, name).id, user.id, parts),
  ),

  answer(calls.folder, async ({ id }, { user }, parts) => describe(id, user.id, parts)),

  answer(calls.update, async ({ folderId, name, sortMode }, { user }, parts) => {
    const { folders } = parts
    // The folder opened here still has the old values; `describe` opens it anew for the answer.
    folders.update(folders.open(folderId, user.id), name, sortMode)
    return describe(folderId, user.id, parts)
  }),

  answer(calls.moveProject, async ({ id, destinationFolderId }, { user }, { folders, projects }) => {
    // Refuses strangers and unknown projects before anything is written; `move` alone would
    // silently change no row. The destination is opened before `move` runs, too.
    projects.open(id, user.id)
    const source = folders.move(id, user.id, folders.open(Number(destinationFolderId), user.id))
    return { sourceFolderId: String(source) }
  }),
]
