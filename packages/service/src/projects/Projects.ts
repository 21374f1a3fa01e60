import { randomBytes } from 'node:crypto'
import type { User } from '../accounts/User.ts'
import { userColumns } from '../accounts/User.ts'
import { found, ServiceError } from '../requests/ServiceError.ts'
import type { Database } from '../storage/Database.ts'

export interface Project {
  readonly id: string
  readonly title: string
  readonly ownerId: number
  /** Only its members know it; messages between them are encrypted with it. */
  readonly channelKey: Uint8Array
  readonly created: number
  readonly updated: number
}

/** A project as one of its members has it. */
export interface Membership extends Project {
  /** Rights as letters: "i" may invite. */
  readonly roles: string
}

export interface Member extends User {
  readonly roles: string
}

/** Projects and who works on them. */
export class Projects {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  /** Answers false when the id is taken. */
  create(id: string, title: string, owner: User): boolean {
    return this.#database.transaction(() => {
      const { changes } = this.#database.run(
        `INSERT INTO projects (id, title, owner_id, channel_key, created, updated)
          VALUES (?1, ?2, ?3, ?4, ?5, ?5) ON CONFLICT DO NOTHING`,
        id,
        title,
        owner.id,
        randomBytes(32),
        Date.now(),
      )
      if (changes > 0) this.join(id, owner.id, 'i')
      return changes > 0
    })
  }

  /** The project, or a refusal when there is none or the user is not a member. */
  open(id: string, userId: number): Membership {
    const project = found(this.#find(id, userId), 'There is no such project.')
    if (project.roles === null) {
      throw new ServiceError('AccessDeniedException', 'Only members may work on this project.')
    }
    return project as Membership
  }

  isMember(id: string, userId: number): boolean {
    return typeof this.#find(id, userId)?.roles === 'string'
  }

  #find(id: string, userId: number) {
    return this.#database.get<Project & { roles: string | null }>(
      `SELECT projects.id, title, owner_id AS ownerId, channel_key AS channelKey, created, updated, roles
        FROM projects LEFT JOIN members ON members.project_id = projects.id AND members.user_id = ?2
        WHERE projects.id = ?1`,
      id,
      userId,
    )
  }

  /** The project appears in the user's root folder. */
  join(id: string, userId: number, roles: string) {
    this.#database.transaction(() => {
      this.#database.run(
        `INSERT INTO members (project_id, user_id, folder_id, roles, joined)
          VALUES (?1, ?2, (SELECT min(id) FROM folders WHERE user_id = ?2), ?3, ?4) ON CONFLICT DO NOTHING`,
        id,
        userId,
        roles,
        Date.now(),
      )
      this.#database.run(
        `INSERT OR REPLACE INTO companions (user_id, other_id, since)
          SELECT mine.user_id, theirs.user_id, ?3
          FROM members AS mine JOIN members AS theirs USING (project_id)
          WHERE project_id = ?1 AND mine.user_id <> theirs.user_id AND ?2 IN (mine.user_id, theirs.user_id)`,
        id,
        userId,
        Date.now(),
      )
    })
  }

  /** The owner first, then in the order in which they joined. */
  members({ id, ownerId }: Project): Member[] {
    return this.#database.all<Member>(
      `SELECT ${userColumns}, roles FROM members JOIN users ON users.id = user_id
        WHERE project_id = ?1 ORDER BY user_id <> ?2, joined, user_id`,
      id,
      ownerId,
    )
  }

  areCompanions(userId: number, otherId: number): boolean {
    const sql = 'SELECT 1 FROM companions WHERE user_id = ? AND other_id = ?'
    return this.#database.get(sql, userId, otherId) !== undefined
  }

  /** People who share or have shared a project with the user, latest first. */
  recentCompanions(userId: number): User[] {
    return this.#database.all<User>(
      `SELECT ${userColumns} FROM companions JOIN users ON users.id = other_id
        WHERE user_id = ? ORDER BY since DESC, other_id LIMIT 20`,
      userId,
    )
  }

  rename(id: string, title: string) {
    this.#database.run('UPDATE projects SET title = ?, updated = ? WHERE id = ?', title, Date.now(), id)
  }

  leave(id: string, userId: number) {
    this.#database.run('DELETE FROM members WHERE project_id = ? AND user_id = ?', id, userId)
  }

  /** With everything that belongs to it. */
  remove(id: string) {
    this.#database.run('DELETE FROM projects WHERE id = ?', id)
  }
}
