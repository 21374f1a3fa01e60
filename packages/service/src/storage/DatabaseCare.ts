import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { hour } from '@quavella/qutils/durations'
import { SetupError } from '../settings/SetupError.ts'
import { describeDamage } from './damage.ts'
import { copyDates, databasePath } from './databaseCopies.ts'
import type { databaseTasks } from './databaseTasks.ts'

const run = promisify(execFile)
const script = fileURLToPath(new URL('./databaseProcess.ts', import.meta.url))

/**
 * Looks through the database of a data folder, and keeps a copy a day while it is sound. Processes of their own do
 * that: a thread could not be stopped before it has read everything.
 */
export class DatabaseCare {
  readonly #folder: string
  readonly #closing = new AbortController()
  #checked = Number.NEGATIVE_INFINITY
  #check: Promise<void> = Promise.resolve()
  #wasSound = false

  constructor(folder: string) {
    this.#folder = folder
  }

  /** Fails with what to do when the database is damaged. What was found in the last hour still holds. */
  check(): Promise<void> {
    const now = performance.now()
    if (now - this.#checked >= hour) {
      this.#checked = now
      this.#check = this.#findDamage()
    }
    return this.#check
  }

  /** Whether all of it was looked through, and nothing was found. */
  async isSound(): Promise<boolean> {
    await this.check()
    return this.#wasSound
  }

  async #findDamage() {
    this.#wasSound = false
    if (!existsSync(databasePath(this.#folder))) {
      // Only a new folder has neither. An empty database would let all recordings be cleaned away.
      if (copyDates(this.#folder).length === 0) return
      throw new SetupError(describeDamage(this.#folder, ['it is missing']))
    }
    const damaged = await this.#run('check')
    if (damaged && damaged.length > 0) throw new SetupError(describeDamage(this.#folder, damaged))
    this.#wasSound = damaged !== undefined
  }

  /** Fails as `check` does: no damaged copy takes the place of a sound one. */
  async copyDaily() {
    const today = new Date().toISOString().slice(0, 10)
    if (copyDates(this.#folder).includes(today)) return
    await this.check()
    await this.#run('copy', today)
  }

  /** Work that fails says so and gives nothing; the service can do without. */
  async #run(
    task: keyof typeof databaseTasks,
    ...more: readonly string[]
  ): Promise<readonly string[] | undefined> {
    const { signal } = this.#closing
    try {
      const { stdout } = await run(process.execPath, [script, task, this.#folder, ...more], { signal })
      return JSON.parse(stdout)
    } catch (error) {
      const { stderr, message } = error as Error & { stderr?: string }
      if (!signal.aborted) console.error(`The ${task} of the database failed: ${stderr || message}`)
      return undefined
    }
  }

  close() {
    this.#closing.abort()
  }
}
