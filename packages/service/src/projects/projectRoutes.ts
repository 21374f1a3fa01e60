import { randomUUID } from 'node:crypto'
import { projectCalls as calls } from '@quavella/qv_api_client/contract/projects'
import type { FastifyInstance } from 'fastify'
import { describeUser } from '../accounts/User.ts'
import type { Journal } from '../journal/Journal.ts'
import type { MixStatuses } from '../mixes/MixStatuses.ts'
import type { RealtimeHost } from '../realtime/RealtimeHost.ts'
import { answering } from '../requests/answering.ts'
import { ServiceError } from '../ServiceError.ts'
import type { Database } from '../storage/Database.ts'
import type { Projects } from './Projects.ts'

export interface ProjectParts {
  readonly database: Database
  readonly projects: Projects
  readonly journal: Journal
  readonly mixes: MixStatuses
  readonly realtime: RealtimeHost
}

export function projectRoutes(service: FastifyInstance, parts: ProjectParts) {
  const { database, projects, journal, mixes, realtime } = parts
  const answer = answering(service)

  answer(calls.create, async ({ id, title, opData }, { user }) => {
    database.transaction(() => {
      if (!projects.create(id, title, user)) {
        throw new ServiceError('ConflictException', 'There is already a project with this id.')
      }
      journal.append(id, user, [{ clientUuid: randomUUID(), name: '', opData }])
    })
    return { id }
  })

  answer(calls.project, async ({ id, view }, { user, origin }) => {
    const project = projects.open(id, user.id)
    const [owner = user] = projects.members(project)
    return {
      id,
      version: 1,
      dataFormat: 3,
      title: project.title,
      ...(view === 'mixStatus' ? mixes.forExport(id, user.id) : mixes.forList(id)),
      privateDownloadAllowed: true,
      created: project.created,
      lastUpdated: project.updated,
      owner: describeUser(owner, origin),
    }
  })

  answer(calls.rename, async ({ id, title }, { user }) => {
    projects.open(id, user.id)
    projects.rename(id, title)
    return {}
  })

  answer(calls.delete, async ({ id }, { user }) => {
    const project = projects.open(id, user.id)
    if (project.ownerId === user.id) {
      projects.remove(id)
      realtime.end(id)
    } else {
      projects.leave(id, user.id)
      realtime.end(id, String(user.id))
    }
    return {}
  })
}
