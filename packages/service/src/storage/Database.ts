import { chmodSync, closeSync, existsSync, openSync } from 'node:fs'
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite'
import { SetupError } from '../settings/SetupError.ts'
import { describeDamage, isDamage } from './damage.ts'
import { databasePath } from './databaseCopies.ts'
import { migrations } from './migrations.ts'

interface WaitingWork {
  /** Gives what answers the one who waits, once it is committed. */
  readonly run: () => () => void
  readonly reject: (error: unknown) => void
}

/** Characters that one question may bring into memory. */
const mostRead = 64_000_000

/**
 * The records of a data folder. A statement outside a transaction is one of its own; what has been written
 * when a call returns survives the end of the process, and a power cut. Several processes may have the same
 * folder open.
 */
export class Database {
  readonly #connection: DatabaseSync
  readonly #statements = new Map<string, StatementSync>()
  #waiting: WaitingWork[] = []

  constructor(folder: string, steps = migrations) {
    const file = databasePath(folder)
    // SQLite gives its side files the rights of the main file. To close a file that is in use would give up the
    // locks of this whole process on it.
    if (!existsSync(file)) closeSync(openSync(file, 'a', 0o600))
    chmodSync(file, 0o600)
    this.#connection = new DatabaseSync(file, { timeout: 5000 })
    try {
      // With FULL every commit waits until the log is on the disk; macOS needs to be told to wait for the disk itself.
      this.#connection.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA fullfsync = ON')
      this.transaction(() => this.#migrate(steps))
    } catch (error) {
      this.close()
      throw isDamage(error) ? new SetupError(describeDamage(folder)) : error
    }
  }

  #migrate(steps: readonly string[]) {
    const { user_version: version } = this.get<{ user_version: number }>('PRAGMA user_version') ?? {
      user_version: 0,
    }
    if (version > steps.length) {
      throw new SetupError(
        'The data folder was written by a newer version of the service. Start that one, or name another folder in QUAVELLA_DATA.',
      )
    }
    if (version === steps.length) return
    for (const step of steps.slice(version)) this.#connection.exec(step)
    this.#connection.exec(`PRAGMA user_version = ${steps.length}`)
  }

  // Each SQL text is prepared once, so it must be a literal: values go into its question marks.
  #prepare(sql: string): StatementSync {
    let statement = this.#statements.get(sql)
    if (!statement) {
      statement = this.#connection.prepare(sql)
      this.#statements.set(sql, statement)
    }
    return statement
  }

  /** The first row. */
  get<Row>(sql: string, ...values: SQLInputValue[]): Row | undefined {
    return this.#prepare(sql).get(...values) as Row | undefined
  }

  /** One row after the other, until the same question is asked again. */
  each<Row>(sql: string, ...values: SQLInputValue[]): Iterable<Row> {
    return this.#prepare(sql).iterate(...values) as Iterable<Row>
  }

  /** Fails when the rows hold so much that they would fill the memory: some lists are as long as a user makes them. */
  all<Row>(sql: string, ...values: SQLInputValue[]): Row[] {
    const rows: Row[] = []
    let length = 0
    for (const row of this.each<Row>(sql, ...values)) {
      for (const name in row) length += (row[name] as { length?: number } | null)?.length ?? 0
      if (length > mostRead) throw new Error(`More than ${mostRead} characters were to be read at once.`)
      rows.push(row)
    }
    return rows
  }

  /** The number of changed rows, and the id of the row that was put in last. */
  run(sql: string, ...values: SQLInputValue[]): { changes: number; id: number } {
    const { changes, lastInsertRowid } = this.#prepare(sql).run(...values)
    return { changes: Number(changes), id: Number(lastInsertRowid) }
  }

  /** All of it happens or, when `work` throws, nothing. Inside another transaction it is a part of that one. */
  transaction<Value>(work: () => Value extends PromiseLike<unknown> ? never : Value): Value {
    if (this.#connection.isTransaction) return work()
    this.#connection.exec('BEGIN IMMEDIATE')
    try {
      const value = work()
      this.#connection.exec('COMMIT')
      return value
    } catch (error) {
      // Some failures, a full disk for one, have already ended it.
      if (this.#connection.isTransaction) this.#connection.exec('ROLLBACK')
      throw error
    }
  }

  /**
   * A transaction for work that many ask for at the same time: all that waits is committed at once, since each
   * commit waits for the disk. The work may be run a second time.
   */
  transactionWithOthers<Value>(work: () => Value): Promise<Value> {
    const { promise, resolve, reject } = Promise.withResolvers<Value>()
    const run = () => {
      const value = work()
      return () => resolve(value)
    }
    if (this.#waiting.length === 0) setImmediate(() => this.#commitWaiting())
    this.#waiting.push({ run, reject })
    return promise
  }

  #commitWaiting() {
    const waiting = this.#waiting
    this.#waiting = []
    try {
      for (const answer of this.transaction(() => waiting.map(({ run }) => run()))) answer()
    } catch {
      // What fails takes nothing else along.
      for (const { run, reject } of waiting) {
        try {
          this.transaction(run)()
        } catch (error) {
          reject(error)
        }
      }
    }
  }

  close() {
    this.#connection.close()
  }
}
