import { createWriteStream } from 'node:fs'
import { stat, writeFile } from 'node:fs/promises'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { ServiceError } from '../ServiceError.ts'
import { checkSpace } from '../storage/checkSpace.ts'
import type { Database } from '../storage/Database.ts'
import type { StoredFiles } from './StoredFiles.ts'

const day = 24 * 60 * 60 * 1000

interface Upload {
  readonly id: string
  readonly name: string
  readonly size: number
  readonly isComplete: 0 | 1
}

/** Bytes of a file, the first and the one after the last. */
export interface ByteRange {
  readonly start: number
  readonly end: number
}

/** Files that users send piece by piece, until something takes them over. */
export class Uploads {
  readonly #database: Database
  readonly #files: StoredFiles

  constructor(database: Database, files: StoredFiles) {
    this.#database = database
    this.#files = files
  }

  /** Gives the id under which the pieces come. */
  async open(userId: number, name: string, size: number): Promise<string> {
    await checkSpace(this.#files.folder, size)
    const id = this.#files.createId()
    await writeFile(this.#files.path(id), '', { mode: 0o600 })
    this.#database.run(
      'INSERT INTO uploads (id, user_id, name, size, created) VALUES (?, ?, ?, ?, ?)',
      id,
      userId,
      name,
      size,
      Date.now(),
    )
    return id
  }

  find(id: string, userId: number): Upload | undefined {
    return this.#database.get(
      'SELECT id, name, size, is_complete AS isComplete FROM uploads WHERE id = ? AND user_id = ?',
      id,
      userId,
    )
  }

  has(id: string): boolean {
    return this.#database.get('SELECT 1 FROM uploads WHERE id = ?', id) !== undefined
  }

  /** The last one that the user has sent under this name. */
  findComplete(userId: number, name: string): Upload | undefined {
    return this.#database.get(
      `SELECT id, name, size, is_complete AS isComplete FROM uploads
        WHERE user_id = ? AND name = ? AND is_complete ORDER BY created DESC`,
      userId,
      name,
    )
  }

  /** Writes one piece, which may come a second time, and survives a power cut once this has completed. */
  async write({ id, size, isComplete }: Upload, { start, end }: ByteRange, bytes: Readable) {
    if (isComplete) return
    const path = this.#files.path(id)
    if (start > (await stat(path)).size) {
      throw new ServiceError('BadRequestException', 'The bytes before these are missing.')
    }
    await pipeline(bytes, createWriteStream(path, { flags: 'r+', start, flush: true }))
    if (end === size) this.#database.run('UPDATE uploads SET is_complete = 1 WHERE id = ?', id)
  }

  forget(id: string) {
    this.#database.run('DELETE FROM uploads WHERE id = ?', id)
  }

  forgetOld() {
    this.#database.run('DELETE FROM uploads WHERE created < ?', Date.now() - day)
  }
}
