/*
 * Answers the calls that create, show, rename and delete a project. Each handler gets what it
 * needs from ProjectParts, and those for an existing project call projects.open with the caller's
 * id before anything else. A deletion changes storage before it tells the realtime host, because
 * ended clients come back for new tokens and must meet the new state.
 */
import { projectCalls as calls, type Project1 } from '@quavella/qv_api_client/contract/projects'
import { describeUser, type User } from '../accounts/User.ts'
import type { RealtimeHost } from '../realtime/RealtimeHost.ts'
import { answering } from '../requests/answering.ts'
import { ServiceError } from '../requests/ServiceError.ts'
import type { Database } from '../storage/Database.ts'
import type { Projects } from './Projects.ts'

/** Keeps the commands that make a project. */
interface ProjectJournal {
  begin(projectId: string, author: User, commands: string): void
}

/** Knows whether a project can be listened to. */
interface ProjectMixes {
  forList(projectId: string): MixState
  forExport(projectId: string, userId: number): MixState
}

type MixState = Pick<Project1, 'mixStatus' | 'mixDuration' | 'isMixOutdated'>

interface ProjectParts {
  readonly database: Database
  readonly projects: Projects
  readonly journal: ProjectJournal
  readonly mixes: ProjectMixes
  readonly realtime: RealtimeHost
}

const answer = answering<ProjectParts>()

export const projectRoutes = [
  answer(calls.create, async ({ id, title, opData }, { user }, { database, projects, journal }) => {
    // One transaction holds both writes, and the thrown conflict leaves it before the journal is
    // begun.
    database.transaction(() => {
      if (!projects.create(id, title, user)) {
        throw new ServiceError('ConflictException', 'There is already a project with this id.')
      }
      journal.begin(id, user, opData)
    })
    return { id }
  }),

  answer(calls.project, async ({ id, view }, { user, origin }, { projects, mixes }) => {
    const project = projects.open(id, user.id)
    // The first member is shown as the owner; an empty list falls back to the caller.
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
  }),

  answer(calls.rename, async ({ id, title }, { user }, { projects }) => {
    // The result is dropped: rename takes no user, so this call is where the caller's id comes in.
    projects.open(id, user.id)
    projects.rename(id, title)
    return {}
  }),

  answer(calls.delete, async ({ id }, { user }, { projects, realtime }) => {
    const project = projects.open(id, user.id)
    if (project.ownerId === user.id) {
      projects.remove(id)
      realtime.end(id)
    } else {
      projects.leave(id, user.id)
      // Other members stay connected. Grants hold user ids as text, hence the conversion.
      realtime.end(id, String(user.id))
    }
    return {}
  }),
]
