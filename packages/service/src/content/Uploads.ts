import { createWriteStream, type WriteStream } from 'node:fs'
import { rm, stat, writeFile } from 'node:fs/promises'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { day, minute } from '@quavella/qutils/durations'
import { isDiskFull, ServiceError } from '../requests/ServiceError.ts'
import { checkSpace } from '../storage/checkSpace.ts'
import type { Database } from '../storage/Database.ts'
import type { StoredFiles } from './StoredFiles.ts'

/** Who sends nothing for so long keeps no space free any more; it is looked for again when they go on. */
const reservation = 10 * minute
/** Before the first bytes, which apps send at once: nobody keeps space from others by asking alone. */
const firstReservation = minute / 6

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

interface Arrival {
  /** Bytes that are still to come. */
  readonly rest: () => number
  readonly until: number
}

/** Files that users send piece by piece, until something takes them over. */
export class Uploads {
  readonly #database: Database
  readonly #files: StoredFiles
  readonly #checkSpace: typeof checkSpace
  readonly #arriving = new Map<string, Arrival>()

  constructor(database: Database, files: StoredFiles, check = checkSpace) {
    this.#database = database
    this.#files = files
    this.#checkSpace = check
  }

  /** Gives the id under which the pieces come. */
  async open(userId: number, name: string, size: number): Promise<string> {
    const id = this.#files.createId()
    return this.#withSpace(id, { rest: () => size, until: Date.now() + firstReservation }, async () => {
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
    })
  }

  /** An upload for which there is no space, with all that others are still to send, makes room for them. */
  async #withSpace<Value>(id: string, arrival: Arrival, work: () => Promise<Value>): Promise<Value> {
    const now = Date.now()
    for (const [other, { until }] of this.#arriving) if (until < now) this.#arriving.delete(other)
    this.#arriving.set(id, arrival)
    try {
      const rests = Array.from(this.#arriving.values(), (arrival) => arrival.rest())
      this.#checkSpace(
        this.#files.folder,
        rests.reduce((sum, bytes) => sum + bytes, 0),
      )
      return await work()
    } catch (error) {
      if (isDiskFull(error as { code?: string })) {
        this.#arriving.delete(id)
        await rm(this.#files.path(id), { force: true })
        this.forget(id)
      }
      throw error
    }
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
    const present = (await stat(path)).size
    if (start > present) throw new ServiceError('BadRequestException', 'The bytes before these are missing.')
    let file: WriteStream | undefined
    const rest = () => size - Math.max(present, start + (file?.bytesWritten ?? 0))
    await this.#withSpace(id, { rest, until: Date.now() + reservation }, () => {
      file = createWriteStream(path, { flags: 'r+', start, flush: true })
      // Whoever sends them can still be answered after a failure.
      return pipeline(bytes.iterator({ destroyOnReturn: false }), file)
    })
    if (end < size) return
    this.#arriving.delete(id)
    this.#database.run('UPDATE uploads SET is_complete = 1 WHERE id = ?', id)
  }

  forget(id: string) {
    this.#database.run('DELETE FROM uploads WHERE id = ?', id)
  }

  forgetOld() {
    this.#database.run('DELETE FROM uploads WHERE created < ?', Date.now() - day)
  }
}
