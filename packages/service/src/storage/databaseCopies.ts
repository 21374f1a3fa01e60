import { readdirSync } from 'node:fs'
import { join } from 'node:path'

const copyName = /^quavella-(\d{4}-\d\d-\d\d)\.db$/

export const databasePath = (folder: string) => join(folder, 'quavella.db')

const copiesFolder = (folder: string) => join(folder, 'copies')

/** Where a data folder has the copy of its database that was made on this date. */
export const copyPath = (folder: string, date: string) => join(copiesFolder(folder), `quavella-${date}.db`)

/** No copy knows what was gone before that, in milliseconds. */
export function oldestCopyTime(folder: string): number {
  const oldest = copyDates(folder).at(-1)
  return oldest === undefined ? Number.POSITIVE_INFINITY : Date.parse(oldest)
}

/** The dates of the copies, the latest first. */
export function copyDates(folder: string): string[] {
  try {
    return readdirSync(copiesFolder(folder))
      .flatMap((name) => copyName.exec(name)?.[1] ?? [])
      .sort()
      .reverse()
  } catch {
    return []
  }
}
