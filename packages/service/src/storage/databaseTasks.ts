import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { checkSpace } from './checkSpace.ts'
import { isDamage } from './damage.ts'
import { copyDates, copyPath, databasePath } from './databaseCopies.ts'

/** The latest ones stay. */
const keptCopies = 3
/** Milliseconds for which others may have the database locked. */
const timeout = 5000

/** Work that reads the whole database of a data folder, and may take a while. */
export const databaseTasks = {
  /** Names what is damaged: nothing in a sound database. */
  check(folder: string): string[] {
    const connection = new DatabaseSync(databasePath(folder), { timeout })
    try {
      if (isSound(connection, 'PRAGMA quick_check(1)')) return []
      const tables = connection.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").all()
      const damaged = tables.filter(({ name }) => !isSound(connection, `PRAGMA quick_check("${name}")`))
      return damaged.length > 0 ? damaged.map(({ name }) => `table ${name}`) : ['unused pages']
    } catch (error) {
      if (isDamage(error)) return ['the list of tables']
      throw error
    } finally {
      connection.close()
    }
  },

  /** Keeps a copy under this date. Others may write meanwhile: it shows the moment at which it was begun. */
  copy(folder: string, date: string): string[] {
    const path = copyPath(folder, date)
    // The next copy writes over one that was broken off.
    const draft = copyPath(folder, 'unfinished')
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
    checkSpace(folder, statSync(databasePath(folder)).size)
    const connection = new DatabaseSync(databasePath(folder), { timeout })
    try {
      closeSync(openSync(draft, 'w', 0o600))
      connection.prepare('VACUUM INTO ?').run(draft)
      const file = openSync(draft, 'r+')
      fsyncSync(file)
      closeSync(file)
      renameSync(draft, path)
    } finally {
      connection.close()
      rmSync(draft, { force: true })
    }
    const others = copyDates(folder).filter((other) => other !== date)
    for (const old of others.slice(keptCopies - 1)) rmSync(copyPath(folder, old))
    return []
  },
}

function isSound(connection: DatabaseSync, check: string): boolean {
  try {
    return connection.prepare(check).get()?.quick_check === 'ok'
  } catch (error) {
    // Some damage ends the check.
    if (isDamage(error)) return false
    throw error
  }
}
