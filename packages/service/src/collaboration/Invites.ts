/*
 * Keeps invites to projects in the database and turns them into memberships. An invite to one user
 * is a row that is deleted when it is accepted or rejected, while a link is a text stored with the
 * project and can be used again and again. Both ways of joining end in Projects.join, within a
 * transaction together with the removal of the invite. Wrong ids and users are refused with a
 * ServiceError.
 */
import { randomBytes } from 'node:crypto'
import { type User, userColumns } from '../accounts/User.ts'
import type { Projects } from '../projects/Projects.ts'
import { found, ServiceError } from '../requests/ServiceError.ts'
import type { Database } from '../storage/Database.ts'

interface InvitedUser extends User {
  readonly inviteId: number
}

interface ReceivedInvite {
  readonly id: number
  readonly created: number
  readonly projectId: string
  readonly title: string
  readonly inviter: User
}

interface InvitedProject {
  readonly id: string
  readonly title: string
  readonly owner: User
}

interface Invite {
  readonly projectId: string
  readonly invitedId: number
  readonly roles: string
}

/** Open invites to projects, which stay until they are answered, and links that invite whoever has them, for good. */
export class Invites {
  readonly #database: Database
  readonly #projects: Projects

  constructor(database: Database, projects: Projects) {
    this.#database = database
    this.#projects = projects
  }

  /** Gives the id of the invite; none for somebody who has an open one. */
  send(projectId: string, inviter: User, invited: User, roles: string): number | undefined {
    const { changes, id } = this.#database.run(
      `INSERT INTO invites (project_id, inviter_id, invited_id, roles, created) VALUES (?, ?, ?, ?, ?)
        ON CONFLICT DO NOTHING`,
      projectId,
      inviter.id,
      invited.id,
      roles,
      Date.now(),
    )
    // On a conflict nothing is inserted and changes is 0; the id then belongs to no new invite and
    // must not be given out.
    return changes === 1 ? id : undefined
  }

  sent(projectId: string): InvitedUser[] {
    return this.#database.all<InvitedUser>(
      `SELECT ${userColumns}, invites.id AS inviteId FROM invites JOIN users ON users.id = invited_id
        WHERE project_id = ? ORDER BY invites.id`,
      projectId,
    )
  }

  received(user: User): ReceivedInvite[] {
    // Newest first. User and invite come in one flat row, so the invite's fields are taken out by
    // name and what remains is the inviter. A column added to the query has to be taken out as
    // well, or it ends up in the user.
    return this.#database
      .all<User & { inviteId: number; invited: number; projectId: string; title: string }>(
        `SELECT ${userColumns}, invites.id AS inviteId, invites.created AS invited, project_id AS projectId, title
          FROM invites JOIN users ON users.id = inviter_id JOIN projects ON projects.id = project_id
          WHERE invited_id = ? ORDER BY invites.id DESC`,
        user.id,
      )
      .map(({ inviteId: id, invited: created, projectId, title, ...inviter }) => ({
        id,
        created,
        projectId,
        title,
        inviter,
      }))
  }

  accept(id: number, user: User) {
    // Closing and joining belong together: an invite must not be used up without the membership
    // that it promised.
    this.#database.transaction(() => {
      const { projectId, roles } = this.#close(id, user)
      this.#projects.join(projectId, user.id, roles)
    })
  }

  reject(id: number, user: User) {
    this.#database.transaction(() => this.#close(id, user))
  }

  /**
   * Both answers to an invite go through here. The row is checked before it is deleted, so the
   * wrong user leaves it untouched, and a second answer finds no row and fails.
   */
  #close(id: number, user: User): Invite {
    const row = this.#database.get<Invite>(
      'SELECT project_id AS projectId, invited_id AS invitedId, roles FROM invites WHERE id = ?',
      id,
    )
    const invite = found(row, 'There is no such invite any more.')
    if (invite.invitedId !== user.id) {
      throw new ServiceError('AccessDeniedException', 'This invite is for another user.')
    }
    this.#database.run('DELETE FROM invites WHERE id = ?', id)
    return invite
  }

  /** The text by which anybody may join the project; made when it is first asked for. */
  linkReference(projectId: string): string {
    // Writes only where there is no text yet, so links that were given out stay valid and the new
    // random text is dropped. Reading it back afterwards gives the stored one, whoever made it.
    // The 16 bytes become 22 characters that fit into an address.
    this.#database.run(
      'UPDATE projects SET invite_ref = ? WHERE id = ? AND invite_ref IS NULL',
      randomBytes(16).toString('base64url'),
      projectId,
    )
    const row = this.#database.get<{ invite_ref: string }>(
      'SELECT invite_ref FROM projects WHERE id = ?',
      projectId,
    )
    // Empty for a project that does not exist.
    return row?.invite_ref ?? ''
  }

  /** What a link leads to, for anybody who has it. */
  findByReference(reference: string): InvitedProject {
    const row = this.#database.get<User & { projectId: string; title: string }>(
      `SELECT ${userColumns}, projects.id AS projectId, title
        FROM projects JOIN users ON users.id = owner_id WHERE invite_ref = ?`,
      reference,
    )
    // Without the project's id and title, the rest of the row is its owner.
    const { projectId: id, title, ...owner } = found(row, 'This link leads to no project any more.')
    return { id, title, owner }
  }

  /** By a link; an invite that the user has as well is answered with it. */
  join(projectId: string, user: User) {
    this.#database.transaction(() => {
      // An open invite would otherwise remain after the user has joined. Its roles are not carried
      // over: whoever comes by a link joins with none. Having had no invite is fine, as nothing is
      // deleted then.
      this.#database.run('DELETE FROM invites WHERE project_id = ? AND invited_id = ?', projectId, user.id)
      this.#projects.join(projectId, user.id, '')
    })
  }
}
