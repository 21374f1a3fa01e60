/*
 * Answers the calls by which people share a project: listing members and invites, sending and
 * answering invites, and giving out a link. Calls about one project open it first for the visitor,
 * which is where those who are not members are turned away; inviting also needs a role. Calls
 * about the visitor's own invites and companions go by the user instead.
 */
import { collaborationCalls as calls, projectIdHeader } from '@quavella/qv_api_client/contract/collaboration'
import { id } from '@quavella/qv_api_client/contract/fields'
import type { Accounts } from '../accounts/Accounts.ts'
import { describeUser } from '../accounts/User.ts'
import type { PushMessages } from '../messages/PushMessages.ts'
import type { Membership, Projects } from '../projects/Projects.ts'
import type { AttemptLimit } from '../requests/AttemptLimit.ts'
import { answering } from '../requests/answering.ts'
import { read } from '../requests/read.ts'
import { ServiceError } from '../requests/ServiceError.ts'
import type { Database } from '../storage/Database.ts'
import type { Invites } from './Invites.ts'

/**
 * Roles are a string of letters: 'i' allows inviting, and '' allows nothing here.
 */
const mayInvite = ({ roles }: Membership) => roles.includes('i')

interface CollaborationParts {
  readonly database: Database
  readonly accounts: Accounts
  readonly projects: Projects
  readonly invites: Invites
  readonly pushMessages: PushMessages
  /** By the visitor's network: an invite tells whether a stranger has an account. */
  readonly namesAskedFor: AttemptLimit
}

const answer = answering<CollaborationParts>()

export const collaborationRoutes = [
  answer(calls.collaborators, async ({ id }, { user, origin }, { projects, invites }) => {
    const project = projects.open(id, user.id)
    // The id beside an invited person is that of the invite, not of the user.
    return {
      collaborators: projects
        .members(project)
        .map(({ roles, ...member }) => ({ user: describeUser(member, origin), status: 'accepted', roles })),
      invited: invites
        .sent(project.id)
        .map(({ inviteId, ...invited }) => ({ id: inviteId, invited: describeUser(invited, origin) })),
    }
  }),

  answer(calls.recentCollaborators, async (_, { user, origin }, { projects }) =>
    projects.recentCompanions(user.id).map((companion) => ({ user: describeUser(companion, origin) })),
  ),

  answer(calls.myInvites, async (_, { user, origin }, { invites }) =>
    invites.received(user).map(({ id, created, projectId, title, inviter }) => {
      const { fullName, profileIcon } = describeUser(inviter, origin)
      return {
        id,
        created,
        inviter: { id: inviter.id, fullName, profileIcon },
        project: { id: projectId, title },
      }
    }),
  ),

  answer(calls.inviteGroup, async ({ id, recipients, roles }, { user, network }, parts) => {
    const { database, accounts, projects, invites, pushMessages, namesAskedFor } = parts
    const project = projects.open(id, user.id)
    // Tells whether the name counts as invited; false puts it in the failed list without a reason.
    // Companions cost no attempt. Any other name takes one before it matters whether the account
    // exists, so both kinds use up the limit alike.
    const invite = (name: string) => {
      if (!mayInvite(project)) return false
      const invited = accounts.find(name)
      const isKnown = invited !== undefined && projects.areCompanions(user.id, invited.id)
      if (!isKnown && !namesAskedFor.tryTake(network)) return false
      if (!invited || projects.isMember(id, invited.id)) return false
      const inviteId = invites.send(id, user, invited, roles)
      // No id means that nothing new was sent, as when bob is invited twice: he gets no second
      // message, yet the name does not count as failed.
      if (inviteId !== undefined) {
        pushMessages.send(invited, {
          notification: { title: project.title, body: `${describeUser(user, '').fullName} invited you.` },
          data: { inviteId: `${inviteId}`, projectId: id },
        })
      }
      return true
    }
    // All of them wait for the disk once.
    return { failed: database.transaction(() => recipients.filter((name) => !invite(name))) }
  }),

  answer(calls.acceptInvite, async ({ invite_id }, { user }, { invites }) => {
    // The user goes along because an invite may be answered only by the person it was sent to.
    invites.accept(invite_id, user)
    return {}
  }),

  answer(calls.rejectInvite, async ({ invite_id }, { user }, { invites }) => {
    invites.reject(invite_id, user)
    return {}
  }),

  answer(calls.publicInvite, async ({ project_id }, { user, origin }, { projects, invites }) => {
    const project = projects.open(project_id, user.id)
    // Refuses the whole request, whereas inviteGroup reports a missing role name by name.
    if (!mayInvite(project)) throw new ServiceError('AccessDeniedException', 'You may not invite others.')
    const ref = invites.linkReference(project.id)
    return { ref, url: `${origin}/invite/${ref}` }
  }),

  answer(calls.threads, async (_, { user, headers }, { projects }) => {
    // Opened for its checks alone: a missing header or a project of others is refused, though the
    // list is empty for everyone.
    projects.open(read(id, headers[projectIdHeader]), user.id)
    return []
  }),
]
