import { randomBytes } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { copyFile, mkdir, open, opendir, rename, rm, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { day, week } from '@quavella/qutils/durations'
import { copyNow } from '../storage/copyNow.ts'
import { isWrittenBefore } from '../storage/isWrittenBefore.ts'

/** How files begin, by which their kind is told; what users call them may be a lie. */
const beginnings: readonly (readonly [type: string, beginning: RegExp])[] = [
  ['audio/ogg', /^OggS/],
  ['audio/wav', /^RIFF....WAVE/s],
  ['audio/flac', /^fLaC/],
  ['audio/aac', /^\xff[\xf0\xf1\xf8\xf9]/],
  ['audio/mpeg', /^(ID3|\xff[\xe2-\xff])/],
  ['audio/mp4', /^....ftypM4A/s],
  ['video/mp4', /^....ftyp/s],
  ['video/webm', /^.E\xdf\xa3/s],
]

/** A folder in which each file bears an id made here, and nothing that a user has chosen. */
export class StoredFiles {
  readonly folder: string

  constructor(folder: string) {
    this.folder = folder
    mkdirSync(folder, { recursive: true, mode: 0o700 })
  }

  /** Letters and digits only. */
  createId(): string {
    return randomBytes(16).toString('hex')
  }

  path(id: string): string {
    return join(this.folder, id)
  }

  /** Gives the id of the copy, which survives a power cut. */
  async copyIn(path: string): Promise<string> {
    const id = this.createId()
    await copyFile(path, this.path(id))
    const copy = await open(this.path(id), 'r+')
    await copy.sync().finally(() => copy.close())
    return id
  }

  /** The same for a small file, within a transaction. */
  copyInNow(path: string): string {
    const id = this.createId()
    copyNow(path, this.path(id))
    return id
  }

  /** The media type that the content shows; none when the file is gone. */
  async readType(id: string): Promise<string | undefined> {
    const file = await open(this.path(id)).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error
    })
    if (!file) return undefined
    try {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(16), 0, 16, 0)
      const text = buffer.toString('latin1', 0, bytesRead)
      return beginnings.find(([, beginning]) => beginning.test(text))?.[0] ?? 'application/octet-stream'
    } finally {
      await file.close()
    }
  }

  /**
   * Puts aside what nobody needs, and deletes it after a week, or later if there are still copies of the database from
   * before. When one of these has been put in its place, what that names comes back. A young file may belong to something
   * that is still being made.
   */
  async clean(isNeeded: (id: string) => boolean, oldestCopy = Number.POSITIVE_INFINITY) {
    const now = Date.now()
    const unneeded = `${this.folder}-unneeded`
    await mkdir(unneeded, { recursive: true, mode: 0o700 })
    for await (const { name } of await opendir(unneeded)) {
      const file = join(unneeded, name)
      if (isNeeded(name)) await rename(file, this.path(name))
      else if (await isWrittenBefore(file, Math.min(now - week, oldestCopy))) await rm(file, { force: true })
    }
    for await (const { name } of await opendir(this.folder)) {
      const file = this.path(name)
      if (isNeeded(name) || !(await isWrittenBefore(file, now - day))) continue
      await utimes(file, now / 1000, now / 1000)
      await rename(file, join(unneeded, name))
    }
  }
}
