import { folderCalls as calls } from '@quavella/qv_api_client/contract/projects'
import type { FastifyInstance } from 'fastify'
import { answering } from '../requests/answering.ts'
import type { Folders } from './Folders.ts'
import type { Projects } from './Projects.ts'

export function folderRoutes(service: FastifyInstance, folders: Folders, projects: Projects) {
  const answer = answering(service)
  const describe = (folderId: number, userId: number) => {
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

  answer(calls.searchSkeleton, async (_, { user }) => folders.overview(user.id))

  answer(calls.create, async ({ name }, { user }) => describe(folders.create(user.id, name).id, user.id))

  answer(calls.folder, async ({ id }, { user }) => describe(id, user.id))

  answer(calls.update, async ({ folderId, name, sortMode }, { user }) => {
    folders.update(folders.open(folderId, user.id), name, sortMode)
    return describe(folderId, user.id)
  })

  answer(calls.moveProject, async ({ id, destinationFolderId }, { user }) => {
    projects.open(id, user.id)
    const source = folders.move(id, user.id, folders.open(Number(destinationFolderId), user.id))
    return { sourceFolderId: String(source) }
  })
}
