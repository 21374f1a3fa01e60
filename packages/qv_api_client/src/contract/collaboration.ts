import { integer, listUpTo, oneOf, optional } from '@quavella/qutils/codecs'
import type { User1 } from './account.ts'
import { answers, get, postForm, postQuery } from './call.ts'
import { id, line } from './fields.ts'

export const collaborationCalls = {
  collaborators: get('/api/project/getCollaborators2/', { id }, answers<Collaborators>()),
  recentCollaborators: get(
    '/api/project/getRecentCollaborators1',
    {},
    answers<readonly RecentCollaborator[]>(),
  ),
  myInvites: get('/api/projectinvite/getMyProjectInvites1/', {}, answers<readonly ProjectInvite[]>()),
  /** The recipients are user names. */
  inviteGroup: postForm(
    '/api/projectinvite/inviteGroup2/',
    { id, recipients: listUpTo(100, line), roles: oneOf('', 'i') },
    answers<InvitedGroup>(),
  ),
  acceptInvite: postForm('/api/projectinvite/acceptInvite1', { invite_id: integer }),
  rejectInvite: postForm('/api/projectinvite/rejectInvite1', { invite_id: integer }),
  publicInvite: postQuery('/api/projectinvite/publicInvite1', { project_id: id }, answers<PublicInvite>()),
  /** Those of the project that a header names. */
  threads: get('/api/talkbox/threads/', {}, answers<readonly Thread[]>()),
}

export const realtimeCalls = {
  /** Base64; messages of the project are encrypted with it. */
  key: get('/api/livecollaboration/:projectId/key', { projectId: id }, answers<string>()),
  /** Answers a token for the project's channel. */
  authenticate: get(
    '/api/livecollaboration/:projectId/authenticate',
    {
      projectId: id,
      capability: optional(line),
      clientId: optional(line),
      rnd: optional(line),
      timestamp: optional(line),
      ttl: optional(line),
    },
    answers<string>(),
  ),
  channel: get('/channels/:projectId', { projectId: id }, answers<ChannelDetails>()),
}

export interface Collaborator {
  readonly user: User1
  readonly status: string
  /** Rights as letters: "i" may invite. */
  readonly roles: string
}

export type OpenInvite =
  { readonly id: number; readonly invited: User1 } | { readonly id: number; readonly invitedEmail: string }

export interface Collaborators {
  /** The owner first. */
  readonly collaborators: readonly Collaborator[]
  readonly invited: readonly OpenInvite[]
}

export interface RecentCollaborator {
  readonly user: User1
}

export interface ProjectInvite {
  readonly id: number
  readonly created: number
  readonly inviter: { readonly fullName: string; readonly id: number; readonly profileIcon: string }
  readonly project: {
    readonly id: string
    readonly title: string
    readonly mixDuration?: number | null
    readonly streamUrl?: string | null
  }
}

export interface InvitedGroup {
  /** The user names that got no invite. */
  readonly failed: readonly string[]
}

export interface PublicInvite {
  readonly ref: string
  readonly url: string
}

/** Names the project whose threads are asked for. */
export const projectIdHeader = 'project-id'

export interface Thread {
  readonly anchor?: string | null
}

export interface ChannelDetails {
  readonly name: string
  readonly channelId: string
  readonly status: {
    readonly isActive: boolean
    readonly occupancy: { readonly metrics: ChannelMetrics }
  }
}

export interface ChannelMetrics {
  /** 1 is the user alone. */
  readonly connections: number
  readonly publishers: number
  readonly subscribers: number
  readonly presenceConnections: number
  readonly presenceMembers: number
  readonly presenceSubscribers: number
  readonly objectSubscribers: 0
  readonly objectPublishers: 0
}
