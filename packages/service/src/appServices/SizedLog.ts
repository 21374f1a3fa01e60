import { appendFileSync, renameSync, statSync } from 'node:fs'

/** A file with a line of JSON for each record. When it is full, it takes the place of the one before it. */
export class SizedLog {
  readonly #file: string
  readonly #limit: number
  #size: number

  /** `limit` in bytes; twice as much lies on the disk at most. */
  constructor(file: string, limit: number) {
    this.#file = file
    this.#limit = limit
    this.#size = statSync(file, { throwIfNoEntry: false })?.size ?? 0
  }

  add(records: readonly object[]) {
    const time = new Date().toISOString()
    const lines = records.map((record) => `${JSON.stringify({ time, ...record })}\n`).join('')
    const size = Buffer.byteLength(lines)
    if (this.#size > 0 && this.#size + size > this.#limit) {
      renameSync(this.#file, `${this.#file}.old`)
      this.#size = 0
    }
    appendFileSync(this.#file, lines, { mode: 0o600 })
    this.#size += size
  }
}
