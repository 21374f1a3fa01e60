import type { User1 } from './account.ts'

export const collaborationPaths = {
  collaborators: '/api/project/getCollaborators2/',
  recentCollaborators: '/api/project/getRecentCollaborators1',
  myInvites: '/api/projectinvite/getMyProjectInvites1/',
  inviteGroup: '/api/projectinvite/inviteGroup2/',
  acceptInvite: '/api/projectinvite/acceptInvite1',
  rejectInvite: '/api/projectinvite/rejectInvite1',
  publicInvite: '/api/projectinvite/publicInvite1',
  threads: '/api/talkbox/threads/',
} as const

export const realtimePaths = {
  key: '/api/livecollaboration/:projectId/key',
  authenticate: '/api/livecollaboration/:projectId/authenticate',
  channel: '/channels/:projectId',
} as const

export interface CollaboratorsQuery {
  readonly id: string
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

export interface InviteGroupForm {
  readonly id: string
  /** The JSON text of a list of user names. */
  readonly recipients: string
  readonly roles: string
}

export interface InvitedGroup {
  /** The user names that got no invite. */
  readonly failed: readonly string[]
}

export interface InviteForm {
  readonly invite_id: string
}

export interface PublicInviteQuery {
  readonly project_id: string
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

export interface AuthenticateQuery {
  readonly capability?: string
  readonly clientId?: string
  readonly rnd?: string
  readonly timestamp?: string
  readonly ttl?: string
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
