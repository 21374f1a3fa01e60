/*
 * Reads the invitations that wait for the user, answers them, and invites others by name or
 * through a public page. The codecs at the top define which parts of an answer are read, and the
 * type Invite is derived from its codec, so the two can't drift apart.
 */
import {
  integer,
  list,
  type MembersOf,
  number,
  optional,
  type ReadBy,
  record,
  text,
  time,
} from '@quavella/qutils/codecs'
import {
  collaborationCalls,
  type InvitedGroup,
  type ProjectInvite,
  type PublicInvite,
} from '@quavella/qv_api_client/contract/collaboration'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'
import type { User1 } from '@quavella/qv_api_client/users/User1'

const invite = record({
  id: integer,
  created: time,
  inviter: record({ fullName: text, id: integer, profileIcon: text } satisfies MembersOf<
    ProjectInvite['inviter']
  >),
  project: record({
    id: text,
    title: text,
    mixDuration: optional(number),
    streamUrl: optional(text),
  } satisfies MembersOf<ProjectInvite['project']>),
} satisfies MembersOf<ProjectInvite>)
/** Somebody wants the user to make a song with them. */
export type Invite = ReadBy<typeof invite>

const invitedGroup = record({ failed: optional(list(text)) } satisfies MembersOf<InvitedGroup>)
const publicInvite = record({ ref: optional(text), url: optional(text) } satisfies MembersOf<PublicInvite>)

/** Brings people into each other's projects. */
export class InviteService extends ServiceApi {
  /**
   * Marked idempotent because it only reads; the other calls here go without that mark.
   */
  getInvites(): Promise<readonly Invite[]> {
    return this.ask(collaborationCalls.myInvites, {}, list(invite), { idempotent: true })
  }

  async acceptInvite(id: number): Promise<void> {
    await this.send(collaborationCalls.acceptInvite, { invite_id: id })
  }

  async declineInvite(id: number): Promise<void> {
    await this.send(collaborationCalls.rejectInvite, { invite_id: id })
  }

  async inviteUser(projectId: string, { username }: User1): Promise<void> {
    const fields = { id: projectId, recipients: [username], roles: '' } as const
    // The service can answer normally and still list recipients it could not invite, so a
    // successful request alone proves nothing. An answer without the list counts as no failure.
    const { failed = [] } = await this.ask(collaborationCalls.inviteGroup, fields, invitedGroup)
    if (failed.length > 0) throw new Error('Invite failed')
  }

  /** The address of a page on which anybody can join the project, if there may be one. */
  async publicInvite(projectId: string): Promise<string | undefined> {
    const { ref, url } = await this.ask(
      collaborationCalls.publicInvite,
      { project_id: projectId },
      publicInvite,
    )
    // The url is handed out only together with a ref; without one the caller gets no address even
    // if the answer holds a url.
    return ref && url
  }
}
