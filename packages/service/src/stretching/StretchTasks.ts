import { existsSync } from 'node:fs'
import { day } from '@quavella/qutils/durations'
import type { StoredFiles } from '../content/StoredFiles.ts'
import { isDiskFull, noSpace } from '../requests/ServiceError.ts'
import type { SoundWorkers } from '../sound/SoundWorkers.ts'
import type { Database } from '../storage/Database.ts'

interface Stretching {
  /** That of the upload to be stretched. */
  readonly uploadId: string
  readonly timeRatio: number
  readonly frequencyRatio: number
  /** Seconds. */
  readonly maxDuration: number
}

export interface StretchTask extends Stretching {
  /** That of the result among the stored files. */
  readonly id: string
  readonly created: number
}

const selectTask = `SELECT id, upload_id AS uploadId, time_ratio AS timeRatio, frequency_ratio AS frequencyRatio,
    max_duration AS maxDuration, created
  FROM stretch_tasks`

/** Sounds that users have the service stretch. Tasks outlive the process, and begin anew when it ended too early. */
export class StretchTasks {
  readonly #database: Database
  readonly #files: StoredFiles
  readonly #workers: SoundWorkers
  readonly #running = new Set<string>()
  /** Why tasks have failed. */
  readonly #failures = new Map<string, string>()

  constructor(database: Database, files: StoredFiles, workers: SoundWorkers) {
    this.#database = database
    this.#files = files
    this.#workers = workers
  }

  /** The same task each time for the same request. One that has failed is tried again. */
  start(userId: number, stretching: Stretching): StretchTask {
    const values = [
      userId,
      stretching.uploadId,
      stretching.timeRatio,
      stretching.frequencyRatio,
      stretching.maxDuration,
    ] as const
    this.#database.run(
      `INSERT INTO stretch_tasks
          (user_id, upload_id, time_ratio, frequency_ratio, max_duration, id, created)
        VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`,
      ...values,
      this.#files.createId(),
      Date.now(),
    )
    const task = this.#database.get<StretchTask>(
      `${selectTask} WHERE user_id = ? AND upload_id = ? AND time_ratio = ? AND frequency_ratio = ?
        AND max_duration = ?`,
      ...values,
    ) as StretchTask
    this.#failures.delete(task.id)
    return task
  }

  find(id: string, userId: number): StretchTask | undefined {
    return this.#database.get(`${selectTask} WHERE id = ? AND user_id = ?`, id, userId)
  }

  has(id: string): boolean {
    return this.#database.get('SELECT 1 FROM stretch_tasks WHERE id = ?', id) !== undefined
  }

  forgetOld() {
    this.#database.run('DELETE FROM stretch_tasks WHERE created < ?', Date.now() - day)
    this.#failures.clear()
  }

  /** Whether the result is there. Sees to it that it is being made; throws the reason when it can't be. */
  advance({ id, uploadId, ...ratios }: StretchTask): boolean {
    const failure = this.#failures.get(id)
    if (failure !== undefined) throw new Error(failure)
    const path = this.#files.path(id)
    if (this.#running.has(id)) return false
    if (existsSync(path)) return true
    this.#running.add(id)
    const task = { source: this.#files.path(uploadId), ...ratios }
    this.#workers
      .make({ name: 'stretch', task, path })
      .catch((error) => this.#failures.set(id, explain(error)))
      .finally(() => this.#running.delete(id))
    return false
  }
}

/** The system's own words would tell where files lie. */
function explain(error: Error & { readonly code?: string }): string {
  if (isDiskFull(error)) return noSpace
  return error.code ? 'The sound cannot be read.' : error.message
}
