import { type Folder as FolderDto, folderPaths as paths } from '@quavella/qv_api_client/contract/projects'
import type { FastifyInstance } from 'fastify'
import { id, integer, oneOf, optional, read, text } from '../requests/read.ts'
import type { Folders } from './Folders.ts'
import type { Projects } from './Projects.ts'

const sortModes = oneOf('newest', 'oldest', 'title', 'created', 'user')

export function folderRoutes(service: FastifyInstance, folders: Folders, projects: Projects) {
  const describe = (folderId: number, userId: number): FolderDto => {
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

  service.get(paths.searchSkeleton, async ({ user }) => folders.overview(user.id))

  service.post(paths.create, async ({ user, body }) => {
    const { name } = read(body, { name: text })
    return describe(folders.create(user.id, name).id, user.id)
  })

  service.get(paths.folder, async ({ user, query }) => describe(read(query, { id: integer }).id, user.id))

  service.put(paths.update, async ({ user, body }) => {
    const fields = { folderId: integer, name: optional(text), sortMode: optional(sortModes) }
    const { folderId, name, sortMode } = read(body, fields)
    folders.update(folders.open(folderId, user.id), name, sortMode)
    return describe(folderId, user.id)
  })

  service.post(paths.moveProject, async ({ user, body }) => {
    const { id: projectId, destinationFolderId } = read(body, { id, destinationFolderId: integer })
    projects.open(projectId, user.id)
    const source = folders.move(projectId, user.id, folders.open(destinationFolderId, user.id))
    return { sourceFolderId: String(source) }
  })
}
