import { randomUUID } from 'node:crypto'
import { type Project1, projectPaths as paths } from '@quavella/qv_api_client/contract/projects'
import type { FastifyInstance } from 'fastify'
import { describeUser } from '../accounts/User.ts'
import { commands } from '../journal/commands.ts'
import type { Journal } from '../journal/Journal.ts'
import type { RealtimeHost } from '../realtime/RealtimeHost.ts'
import { id, oneOf, read, text } from '../requests/read.ts'
import { ServiceError } from '../ServiceError.ts'
import type { Database } from '../storage/Database.ts'
import type { Projects } from './Projects.ts'

const views = oneOf('detailed', 'my', 'mixStatus')

export interface ProjectParts {
  readonly database: Database
  readonly projects: Projects
  readonly journal: Journal
  readonly realtime: RealtimeHost
}

export function projectRoutes(service: FastifyInstance, parts: ProjectParts) {
  const { database, projects, journal, realtime } = parts
  service.post(paths.create, async ({ user, body }) => {
    const { opData, ...project } = read(body, { id, title: text, opData: commands })
    database.transaction(() => {
      if (!projects.create(project.id, project.title, user)) {
        throw new ServiceError('ConflictException', 'There is already a project with this id.')
      }
      journal.append(project.id, user, [{ clientUuid: randomUUID(), name: '', opData }])
    })
    return { id: project.id }
  })

  service.get(paths.project, async ({ user, query, origin }): Promise<Project1> => {
    const { id: projectId } = read(query, { id, view: views })
    const project = projects.open(projectId, user.id)
    const [owner = user] = projects.members(project)
    return {
      id: project.id,
      version: 1,
      dataFormat: 3,
      title: project.title,
      mixStatus: 'none',
      privateDownloadAllowed: true,
      created: project.created,
      lastUpdated: project.updated,
      owner: describeUser(owner, origin),
    }
  })

  service.put(paths.rename, async ({ user, body }) => {
    const { id: projectId, title } = read(body, { id, title: text })
    projects.open(projectId, user.id)
    projects.rename(projectId, title)
    return {}
  })

  service.delete(paths.delete, async ({ user, query }) => {
    const project = projects.open(read(query, { id }).id, user.id)
    if (project.ownerId === user.id) {
      projects.remove(project.id)
      realtime.end(project.id)
    } else {
      projects.leave(project.id, user.id)
      realtime.end(project.id, String(user.id))
    }
    return {}
  })
}
