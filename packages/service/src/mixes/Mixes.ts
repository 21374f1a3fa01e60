import { mkdirSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Database } from '../storage/Database.ts'

export const mixFormats = ['wav', 'ogg', 'mp3'] as const
export type MixFormat = (typeof mixFormats)[number]

export interface Mix {
  /** That of the last journal entry in it. */
  readonly number: number
  /** The name that its files share; none once they have been removed. */
  readonly files: string | null
  /** In seconds. */
  readonly duration: number
}

interface Request {
  /** The journal's highest number when a mix was asked for. */
  readonly number: number
  readonly time: number
}

/** As many of the latest ones stay: somebody may be listening to the one before. */
const newest = 2

/** The mixes of projects, and what was asked for. */
export class Mixes {
  readonly folder: string
  readonly #database: Database

  constructor(database: Database, dataFolder: string) {
    this.#database = database
    this.folder = join(dataFolder, 'mixes')
    mkdirSync(this.folder, { recursive: true, mode: 0o700 })
  }

  newest(projectId: string): Mix | undefined {
    return this.#database.get(
      'SELECT number, files, duration FROM mixes WHERE project_id = ? ORDER BY number DESC LIMIT 1',
      projectId,
    )
  }

  find(projectId: string, number: number): Mix | undefined {
    return this.#database.get(
      'SELECT number, files, duration FROM mixes WHERE project_id = ? AND number = ?',
      projectId,
      number,
    )
  }

  keep(projectId: string, { number, files, duration }: Mix) {
    this.#database.transaction(() => {
      this.#database.run(
        'INSERT OR REPLACE INTO mixes (project_id, number, files, duration) VALUES (?, ?, ?, ?)',
        projectId,
        number,
        files,
        duration,
      )
      this.#database.run(
        `DELETE FROM mixes WHERE project_id = ?1 AND number NOT IN
          (SELECT number FROM mixes WHERE project_id = ?1 ORDER BY number DESC LIMIT ?2)`,
        projectId,
        newest,
      )
    })
  }

  lastRequest(projectId: string): Request | undefined {
    return this.#database.get('SELECT number, time FROM mix_requests WHERE project_id = ?', projectId)
  }

  request(projectId: string, number: number, time = Date.now()) {
    this.#database.run(
      'INSERT OR REPLACE INTO mix_requests (project_id, number, time) VALUES (?, ?, ?)',
      projectId,
      number,
      time,
    )
  }

  /** Puts mixes aside that were asked for so long ago; they are made again when somebody wants them. */
  archive(olderThan: number): number {
    return this.#database.run(
      'UPDATE mixes SET files = NULL WHERE project_id IN (SELECT project_id FROM mix_requests WHERE time < ?)',
      olderThan,
    ).changes
  }

  /** Deletes files that belong to no mix any more; drafts are left to those who write them. */
  async clean() {
    const rows = this.#database.all<{ files: string }>('SELECT files FROM mixes WHERE files IS NOT NULL')
    const known = new Set(rows.map(({ files }) => files))
    for (const name of await readdir(this.folder)) {
      const [files = '', , part] = name.split('.')
      if (!known.has(files) && part === undefined) await rm(join(this.folder, name), { force: true })
    }
  }
}
