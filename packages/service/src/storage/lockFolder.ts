import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { SetupError } from '../settings/SetupError.ts'

/** The error code of SQLite for a file that somebody else has locked. */
const busy = 5

/** Keeps a second service out of a data folder, until the answered function is called or the process ends in any way. */
export function lockFolder(folder: string): () => void {
  // The system takes the lock of an SQLite file back from a process that was killed.
  const lock = new DatabaseSync(join(folder, 'running.lock'))
  try {
    lock.exec('PRAGMA journal_mode = OFF; BEGIN EXCLUSIVE')
  } catch (error) {
    lock.close()
    const { errcode, message } = error as Error & { errcode?: number }
    if (errcode !== busy) throw new SetupError(`The data folder ${folder} cannot be used (${message}).`)
    throw new SetupError(
      `Another service already runs on the data folder ${folder}. Stop it, or name another folder in QUAVELLA_DATA.`,
    )
  }
  return () => lock.close()
}
