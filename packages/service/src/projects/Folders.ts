/*
 * Keeps the folders of each user and tells which projects lie in them. The place of a project is
 * stored in the user's membership row, not with the project, so members of the same project can
 * file it differently. Listings start from one query over the user's memberships and are filtered
 * or grouped by folder in memory. Methods that take a `Folder` do not check whose it is: callers
 * get it from `open`, which does.
 */
import type {
  FolderSearchSkeleton1,
  FolderSortMode,
  ProjectSearchSkeleton1,
} from '@quavella/qv_api_client/contract/projects'
import { found } from '../requests/ServiceError.ts'
import type { Database } from '../storage/Database.ts'

interface Folder {
  readonly id: number
  readonly name: string
  readonly sortMode: FolderSortMode
  readonly created: number
}

/**
 * One membership of the asking user, joined with its project: `folderId` is that user's folder,
 * not the owner's.
 */
interface ProjectRow {
  readonly folderId: number
  readonly id: string
  readonly title: string
  readonly ownerId: number
  readonly owner: string
  /** JSON list of names. */
  readonly others: string
  readonly created: number
  readonly updated: number
}

/**
 * Ignores case and accents and compares digits as numbers, so "song 9" comes before "Song 10".
 */
const { compare } = new Intl.Collator('en', { sensitivity: 'base', numeric: true })

/**
 * Sorting is stable and the rows arrive latest updated first, so projects with equal titles or
 * times stay in that order.
 */
const orders: Record<FolderSortMode, (one: ProjectRow, other: ProjectRow) => number> = {
  newest: (one, other) => other.updated - one.updated,
  oldest: (one, other) => one.updated - other.updated,
  title: (one, other) => compare(one.title, other.title),
  created: (one, other) => other.created - one.created,
  user: (one, other) => compare(one.owner, other.owner) || other.updated - one.updated,
}

/** Every user's own order of the projects, in folders that hold no others. */
export class Folders {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  create(userId: number, name: string): Folder {
    const { id } = this.#database.run(
      'INSERT INTO folders (user_id, name, created) VALUES (?, ?, ?)',
      userId,
      name,
      Date.now(),
    )
    // Reads the row back, because the database fills in what the insert leaves out, such as the
    // sort mode.
    return this.open(id, userId)
  }

  /** The folder, or a refusal when the user has none with this id. */
  open(id: number, userId: number): Folder {
    const folder = this.#database.get<Folder>(
      'SELECT id, name, sort_mode AS sortMode, created FROM folders WHERE id = ? AND user_id = ?',
      id,
      userId,
    )
    return found(folder, 'There is no such folder.')
  }

  /**
   * What is undefined becomes null, for which `ifnull` keeps the stored value; an empty name is
   * not null and would be stored. The `Folder` passed in keeps its old values, so open it again to
   * see the new ones.
   */
  update({ id }: Folder, name: string | undefined, sortMode: FolderSortMode | undefined) {
    this.#database.run(
      'UPDATE folders SET name = ifnull(?, name), sort_mode = ifnull(?, sort_mode) WHERE id = ?',
      name ?? null,
      sortMode ?? null,
      id,
    )
  }

  /** In the folder's order. */
  projectIds({ id, sortMode }: Folder, userId: number): string[] {
    return this.#projects(userId)
      .filter(({ folderId }) => folderId === id)
      .sort(orders[sortMode])
      .map((project) => project.id)
  }

  /** Every folder with its projects, newest first. */
  overview(userId: number): FolderSearchSkeleton1[] {
    const projects = Map.groupBy(this.#projects(userId), ({ folderId }) => folderId)
    // Starts from the folders, not from the groups, so that an empty folder appears too, with an
    // empty list.
    return this.#database
      .all<Folder>('SELECT id, name FROM folders WHERE user_id = ? ORDER BY id', userId)
      .map(({ id, name }) => ({ id, name, projects: (projects.get(id) ?? []).map(describeProject) }))
  }

  /** Answers the folder in which the project was. */
  move(projectId: string, userId: number, { id }: Folder): number | undefined {
    // One transaction, so that the folder answered is the one that the update replaces. For a user
    // who is not a member there is no row: nothing changes, and the answer is undefined.
    return this.#database.transaction(() => {
      const source = this.#database.get<{ folder_id: number }>(
        'SELECT folder_id FROM members WHERE project_id = ? AND user_id = ?',
        projectId,
        userId,
      )
      this.#database.run(
        'UPDATE members SET folder_id = ? WHERE project_id = ? AND user_id = ?',
        id,
        projectId,
        userId,
      )
      return source?.folder_id
    })
  }

  /**
   * The one bound id serves twice: it selects the memberships and keeps the user out of `others`,
   * which is "[]" in a project without other members.
   */
  #projects(userId: number): ProjectRow[] {
    return this.#database.all<ProjectRow>(
      `SELECT mine.folder_id AS folderId, projects.id, title, owner_id AS ownerId, projects.created, updated,
          (SELECT trim(first_name || ' ' || last_name) FROM users WHERE id = owner_id) AS owner,
          (SELECT json_group_array(trim(first_name || ' ' || last_name)) FROM members JOIN users ON users.id = user_id
            WHERE project_id = projects.id AND user_id <> ?1) AS others
        FROM members AS mine JOIN projects ON projects.id = mine.project_id
        WHERE mine.user_id = ?1 ORDER BY updated DESC`,
      userId,
    )
  }
}

const describeProject = ({
  id,
  title,
  others,
  ownerId,
  created,
  updated,
}: ProjectRow): ProjectSearchSkeleton1 => ({
  id,
  title,
  collaboratorNames: JSON.parse(others),
  forkableByCode: '',
  owner: { id: ownerId },
  lastUpdated: updated,
  created,
})
