import { existsSync, mkdirSync, renameSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { day, hour } from '@quavella/qutils/durations'
import { type MixFormat, mixFormats } from '@quavella/qv_api_client/contract/journal'
import { contentIds } from '../journal/nameContent.ts'
import { copyNow } from '../storage/copyNow.ts'
import type { Database } from '../storage/Database.ts'
import { isWrittenBefore } from '../storage/isWrittenBefore.ts'

export interface Mix {
  /** That of the last journal entry in it. */
  readonly number: number
  /** The name that its files share; none once they have been removed. */
  readonly files: string | null
  /** In seconds. */
  readonly duration: number
}

interface NewMix extends Mix {
  readonly files: string
  /** The ids in the journal of content that is silent in it, since it was still on its way. */
  readonly lacking?: readonly string[]
}

interface Request {
  /** The journal's highest number when a mix was asked for. */
  readonly number: number
  readonly time: number
}

/** As many of the latest ones stay: somebody may be listening to the one before. */
const newest = 2
/** Milliseconds after which files that belong to no mix are not being written any more. */
const longestWrite = hour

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

  /** Whether there is a file in this format: a mix that came with its song is at first there for listening alone. */
  has(files: string, format: MixFormat): boolean {
    return existsSync(join(this.folder, `${files}.${format}`))
  }

  /** Whether one can take it along in every format: some may have come since it was made. */
  isWhole(files: string): boolean {
    return mixFormats.every((format) => this.has(files, format))
  }

  /** Notes once a day that people still want to hear it. */
  noteUse(projectId: string, number: number) {
    const now = Date.now()
    const mix = this.#database.get<{ wanted: number }>(
      'SELECT wanted FROM mixes WHERE project_id = ? AND number = ?',
      projectId,
      number,
    )
    if (!mix || mix.wanted > now - day) return
    this.#database.run(
      'UPDATE mixes SET wanted = ? WHERE project_id = ? AND number = ?',
      now,
      projectId,
      number,
    )
  }

  /** The project begins as a song that others are given too. */
  begin(projectId: string, number: number, song: string) {
    this.#database.run('INSERT INTO given_songs VALUES (?, ?, ?)', projectId, song, number)
  }

  /** Gives the project a mix that came with its song: a file to listen to, which projects with the same mix share. */
  bring(projectId: string, mix: NewMix, file: string) {
    const path = join(this.folder, `${mix.files}.mp3`)
    if (!existsSync(path)) {
      copyNow(file, `${path}.part`)
      renameSync(`${path}.part`, path)
    }
    this.keep(projectId, mix)
  }

  /** Which song the project still is, as it was given to several people. */
  givenSong(projectId: string): string | undefined {
    return this.#database.get<{ song: string }>(
      `SELECT song FROM given_songs WHERE project_id = ?1
        AND number = (SELECT max(number) FROM journal WHERE project_id = ?1)`,
      projectId,
    )?.song
  }

  /** Gives the project the mix of another one that is still the same song, if there is one. */
  share(projectId: string, song: string): Mix | undefined {
    const mix = this.#database.get<Mix & { files: string }>(
      `SELECT number, files, duration FROM given_songs JOIN mixes USING (project_id, number)
        WHERE song = ? AND files IS NOT NULL LIMIT 1`,
      song,
    )
    if (mix) this.keep(projectId, mix)
    return mix
  }

  /** Whether content has come that was still on its way when the mix was made. */
  isOutdated(projectId: string, number: number): boolean {
    const mix = this.#database.get<{ lacking: string }>(
      'SELECT lacking FROM mixes WHERE project_id = ? AND number = ?',
      projectId,
      number,
    )
    const lacking: readonly string[] = JSON.parse(mix?.lacking ?? '[]')
    if (lacking.length === 0) return false
    const ids = contentIds(this.#database, projectId)
    return lacking.some((id) => ids.has(id))
  }

  /** Gives the names of files that nobody needs now: of older mixes, or of this one when its project is gone. */
  keep(projectId: string, { number, files, duration, lacking = [] }: NewMix): readonly string[] {
    return this.#database.transaction(() => {
      const { changes } = this.#database.run(
        `INSERT OR REPLACE INTO mixes (project_id, number, files, duration, lacking, wanted)
          SELECT id, ?2, ?3, ?4, ?5, ?6 FROM projects WHERE id = ?1`,
        projectId,
        number,
        files,
        duration,
        JSON.stringify(lacking),
        Date.now(),
      )
      if (changes === 0) return [files]
      const older = this.#database.all<Mix>(
        `DELETE FROM mixes WHERE project_id = ?1 AND number NOT IN
          (SELECT number FROM mixes WHERE project_id = ?1 ORDER BY number DESC LIMIT ?2)
          RETURNING number, files, duration`,
        projectId,
        newest,
      )
      return older.flatMap((mix) => mix.files ?? [])
    })
  }

  lastRequest(projectId: string): Request | undefined {
    return this.#database.get('SELECT number, time FROM mix_requests WHERE project_id = ?', projectId)
  }

  noteRequest(projectId: string, number: number, time = Date.now()) {
    this.#database.run(
      'INSERT OR REPLACE INTO mix_requests (project_id, number, time) VALUES (?, ?, ?)',
      projectId,
      number,
      time,
    )
  }

  /** Puts mixes aside that nobody has wanted since then; they are made again when somebody does. */
  async archive(olderThan: number): Promise<number> {
    const archived = this.#database.transaction(() => {
      const unwanted = 'wanted < ? AND files IS NOT NULL'
      const mixes = this.#database.all<{ files: string }>(
        `SELECT files FROM mixes WHERE ${unwanted}`,
        olderThan,
      )
      this.#database.run(`UPDATE mixes SET files = NULL WHERE ${unwanted}`, olderThan)
      return mixes.map(({ files }) => files)
    })
    await this.clean(archived)
    return archived.length
  }

  /**
   * Deletes these files, and those that a killed process or a deleted project has left behind. Mixes without files,
   * which an older copy of the database may name, are put aside.
   */
  async clean(unneeded: readonly string[]) {
    const rows = this.#database.all<{ files: string }>('SELECT files FROM mixes WHERE files IS NOT NULL')
    const known = new Set(rows.map(({ files }) => files))
    const names = await readdir(this.folder)
    const present = new Set(names.map((name) => name.split('.')[0]))
    const lost = [...known].filter((files) => !present.has(files))
    if (lost.length > 0) {
      this.#database.run(
        'UPDATE mixes SET files = NULL WHERE files IN (SELECT value FROM json_each(?))',
        JSON.stringify(lost),
      )
    }
    for (const name of names) {
      const [files = ''] = name.split('.')
      if (known.has(files)) continue
      const file = join(this.folder, name)
      if (unneeded.includes(files) || (await isWrittenBefore(file, Date.now() - longestWrite)))
        await rm(file, { force: true })
    }
  }
}
