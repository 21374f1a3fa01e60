import {
  type Collaborators,
  type ProjectInvite,
  collaborationPaths as paths,
  projectIdHeader,
  type RecentCollaborator,
} from '@quavella/qv_api_client/contract/collaboration'
import type { FastifyInstance } from 'fastify'
import type { Accounts } from '../accounts/Accounts.ts'
import { describeUser, type User } from '../accounts/User.ts'
import type { Membership, Projects } from '../projects/Projects.ts'
import { id, integer, listUpTo, oneOf, type Reader, Refusal, read, text, textUpTo } from '../requests/read.ts'
import { ServiceError } from '../ServiceError.ts'
import type { Invites } from './Invites.ts'

const userNames: Reader<string[]> = (value) => {
  try {
    return listUpTo(100, text)(JSON.parse(textUpTo(10_000)(value)))
  } catch (error) {
    throw error instanceof SyntaxError ? new Refusal('A JSON text is expected.') : error
  }
}

const mayInvite = ({ roles }: Membership) => roles.includes('i')

export interface CollaborationParts {
  readonly accounts: Accounts
  readonly projects: Projects
  readonly invites: Invites
}

export function collaborationRoutes(service: FastifyInstance, parts: CollaborationParts) {
  const { accounts, projects, invites } = parts

  service.get(paths.collaborators, async ({ user, query, origin }): Promise<Collaborators> => {
    const project = projects.open(read(query, { id }).id, user.id)
    return {
      collaborators: projects
        .members(project)
        .map(({ roles, ...member }) => ({ user: describeUser(member, origin), status: 'accepted', roles })),
      invited: invites
        .sent(project.id)
        .map(({ inviteId, ...invited }) => ({ id: inviteId, invited: describeUser(invited, origin) })),
    }
  })

  service.get(
    paths.recentCollaborators,
    async ({ user, origin }): Promise<RecentCollaborator[]> =>
      projects.recentCompanions(user.id).map((companion) => ({ user: describeUser(companion, origin) })),
  )

  service.get(
    paths.myInvites,
    async ({ user, origin }): Promise<ProjectInvite[]> =>
      invites.received(user).map(({ id, created, projectId, title, inviter }) => {
        const { fullName, profileIcon } = describeUser(inviter, origin)
        return {
          id,
          created,
          inviter: { id: inviter.id, fullName, profileIcon },
          project: { id: projectId, title },
        }
      }),
  )

  service.post(paths.inviteGroup, async ({ user, body }) => {
    const form = read(body, { id, recipients: userNames, roles: oneOf('', 'i') })
    const project = projects.open(form.id, user.id)
    const invite = (name: string) => {
      const invited = accounts.find(name)
      if (!mayInvite(project) || !invited || projects.isMember(project.id, invited.id)) return false
      invites.send(project.id, user, invited, form.roles)
      return true
    }
    return { failed: form.recipients.filter((name) => !invite(name)) }
  })

  const answerInvite = (path: string, answer: (id: number, user: User) => void) =>
    service.post(path, async ({ user, body }) => {
      answer(read(body, { invite_id: integer }).invite_id, user)
      return {}
    })
  answerInvite(paths.acceptInvite, (id, user) => invites.accept(id, user))
  answerInvite(paths.rejectInvite, (id, user) => invites.reject(id, user))

  service.post(paths.publicInvite, async ({ user, query, origin }) => {
    const project = projects.open(read(query, { project_id: id }).project_id, user.id)
    if (!mayInvite(project)) throw new ServiceError('AccessDeniedException', 'You may not invite others.')
    const ref = invites.linkReference(project.id)
    return { ref, url: `${origin}/invite/${ref}` }
  })

  service.get(paths.threads, async ({ user, headers }) => {
    projects.open(read(headers, { [projectIdHeader]: id })[projectIdHeader], user.id)
    return []
  })
}
