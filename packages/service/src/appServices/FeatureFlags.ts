/*
 * Reads and switches the flags in the database, where 1 stands for on. Nothing is cached, so a
 * change made elsewhere shows at the next reading.
 */
import type { Flags } from '@quavella/qv_api_client/contract/appServices'
import type { Database } from '../storage/Database.ts'

/** Switches for features of the app. */
export class FeatureFlags {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  all(): Flags {
    const rows = this.#database.all<{ name: string; enabled: number }>('SELECT name, enabled FROM flags')
    return Object.fromEntries(rows.map(({ name, enabled }) => [name, { enabled: enabled === 1 }])) as Flags
  }

  /** Whether there is such a flag. */
  set(name: string, enabled: boolean): boolean {
    // A name without a row changes nothing and gives false; no flag is added.
    return (
      this.#database.run('UPDATE flags SET enabled = ? WHERE name = ?', Number(enabled), name).changes === 1
    )
  }
}
