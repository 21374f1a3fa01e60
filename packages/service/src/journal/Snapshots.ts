import type { Database } from '../storage/Database.ts'

export interface Snapshot {
  /** That of the last journal entry in it. */
  readonly number: number
  readonly created: number
  /** The stored project as JSON text; none for a project in which there is nothing yet. */
  readonly data: string | null
}

/** As many of the latest ones stay; people open those, and undo what lies shortly before them. */
const newest = 5

/** Bytes of a snapshot that apps open. */
const largest = 32_000_000

/** Projects as they stood at some number of their journal. */
export class Snapshots {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  /** A second one with the same number changes nothing, and neither does one of a deleted project. */
  keep(projectId: string, number: number, data: string | null, awaitsMerge = false) {
    this.#database.transaction(() => {
      this.#database.run(
        `INSERT INTO snapshots (project_id, number, created, data, awaits_merge)
          SELECT id, ?2, ?3, ?4, ?5 FROM projects WHERE id = ?1 ON CONFLICT DO NOTHING`,
        projectId,
        number,
        Date.now(),
        data,
        Number(awaitsMerge),
      )
      this.#thinOut(projectId)
    })
  }

  /**
   * Older ones only shorten the way to an entry that is undone late: one for each thousand entries does. Without
   * any, a project is played from its first entry.
   */
  #thinOut(projectId: string) {
    this.#database.run(
      `DELETE FROM snapshots WHERE project_id = ?1
        AND number NOT IN (SELECT number FROM snapshots WHERE project_id = ?1 ORDER BY number DESC LIMIT ?2)
        AND number NOT IN (
          SELECT max(number) FROM snapshots WHERE project_id = ?1 AND data IS NOT NULL AND NOT awaits_merge
          GROUP BY number / 1000
        )`,
      projectId,
      newest,
    )
  }

  newest(projectId: string, first: number, last: number): Omit<Snapshot, 'data'> | undefined {
    return this.#database.get(
      `SELECT number, created FROM snapshots WHERE project_id = ? AND number BETWEEN ? AND ?
        ORDER BY number DESC LIMIT 1`,
      projectId,
      first,
      last,
    )
  }

  /** None for a project in which there is nothing yet. */
  dataOf(projectId: string, number: number): string | null | undefined {
    return this.#database.get<Pick<Snapshot, 'data'>>(
      'SELECT data FROM snapshots WHERE project_id = ? AND number = ?',
      projectId,
      number,
    )?.data
  }

  /**
   * Whoever opens one in which notes have yet to be brought together would never know of those that it lacks. No page
   * could open a very large one.
   */
  newestToOpen(projectId: string, last: number): (Snapshot & { readonly data: string }) | undefined {
    return this.#database.get(
      `SELECT number, created, data FROM snapshots
        WHERE project_id = ? AND number <= ? AND octet_length(data) <= ? AND NOT awaits_merge
        ORDER BY number DESC LIMIT 1`,
      projectId,
      last,
      largest,
    )
  }
}
