import { randomUUID } from 'node:crypto'
import type { User } from '../accounts/User.ts'
import { ServiceError } from '../requests/ServiceError.ts'
import type { Database } from '../storage/Database.ts'

export interface NewEntry {
  readonly clientUuid: string
  readonly name: string
  /** The JSON text of a list of commands. */
  readonly opData: string
}

export interface StoredEntry extends NewEntry {
  readonly number: number
  readonly created: number
  readonly author: Pick<User, 'id' | 'username' | 'firstName' | 'lastName'>
}

type EntryRow = NewEntry & { number: number; created: number } & StoredEntry['author']

const selectEntries = `SELECT number, client_uuid AS clientUuid, journal.name, commands AS opData, journal.created,
    users.id, username, first_name AS firstName, last_name AS lastName
  FROM journal JOIN users ON users.id = journal.user_id`

const entryOf = ({ id, username, firstName, lastName, ...entry }: EntryRow): StoredEntry => ({
  ...entry,
  author: { id, username, firstName, lastName },
})

/**
 * Bytes that the commands of a project may have for each of its entries, and once on top of that. People need half of
 * it; with more, nobody could open the project any more.
 */
const [each, spare] = [1000, 16_000_000]
/** Entries of which the texts are in memory at once. */
const page = 1000

/** Every edit of every project, numbered 1, 2, 3, … in each. */
export class Journal {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  /** The newest `count` entries from `first` to `last`, in ascending order. */
  entries(projectId: string, first: number, last: number, count: number): StoredEntry[] {
    return this.#database
      .all<EntryRow>(
        `${selectEntries} WHERE project_id = ? AND number BETWEEN ? AND ? ORDER BY number DESC LIMIT ?`,
        projectId,
        first,
        last,
        count,
      )
      .reverse()
      .map(entryOf)
  }

  /** All entries with these numbers, which may be very many. */
  *read(projectId: string, first: number, last: number): Generator<StoredEntry> {
    for (let start = first; start <= last; start += page)
      yield* this.entries(projectId, start, Math.min(last, start + page - 1), page)
  }

  /** Keeps all entries or none. One that the project already has stays as it is, so a save may be repeated. */
  append(projectId: string, author: User, entries: readonly NewEntry[]) {
    return this.#database.transaction(() => {
      const created = Date.now()
      const added: StoredEntry[] = []
      let number = this.highestNumber(projectId)
      const stored = entries.map((entry) => {
        const known = this.find(projectId, entry.clientUuid)
        if (known) return known
        number++
        this.#database.run(
          `INSERT INTO journal (project_id, number, client_uuid, user_id, name, commands, created)
            VALUES (?, ?, ?, ?, ?, ?, ?)`,
          projectId,
          number,
          entry.clientUuid,
          author.id,
          entry.name,
          entry.opData,
          created,
        )
        const fresh = { ...entry, number, created, author }
        added.push(fresh)
        return fresh
      })
      if (added.length > 0) this.#grow(projectId, added)
      return { stored, added }
    })
  }

  #grow(projectId: string, added: readonly StoredEntry[]) {
    const { created, number } = added.at(-1) as StoredEntry
    const bytes = added.reduce((sum, { opData }) => sum + Buffer.byteLength(opData), 0)
    const project = this.#database.get<{ written: number }>(
      'UPDATE projects SET updated = ?, written = written + ? WHERE id = ? RETURNING written',
      created,
      bytes,
      projectId,
    )
    if (bytes > each * added.length && (project?.written ?? 0) > each * number + spare) {
      throw new ServiceError('BadRequestException', 'The project holds too much for an edit as long as this.')
    }
  }

  /** Keeps the entries, each a JSON text of commands, with which a project comes into being. */
  begin(projectId: string, author: User, ...entries: readonly string[]) {
    this.append(
      projectId,
      author,
      entries.map((opData) => ({ clientUuid: randomUUID(), name: '', opData })),
    )
  }

  /** `append` for people who edit side by side, and save many times a second. */
  save(projectId: string, author: User, entries: readonly NewEntry[]) {
    return this.#database.transactionWithOthers(() => this.append(projectId, author, entries))
  }

  /** 0 for an empty journal. */
  highestNumber(projectId: string): number {
    const row = this.#database.get<{ number: number | null }>(
      'SELECT max(number) AS number FROM journal WHERE project_id = ?',
      projectId,
    )
    return row?.number ?? 0
  }

  find(projectId: string, clientUuid: string): StoredEntry | undefined {
    const row = this.#database.get<EntryRow>(
      `${selectEntries} WHERE project_id = ? AND client_uuid = ?`,
      projectId,
      clientUuid,
    )
    return row && entryOf(row)
  }

  /** Whether this text stands in any command. What has been written lately is found soonest. */
  mentions(projectId: string, text: string): boolean {
    const row = this.#database.get(
      'SELECT 1 FROM journal WHERE project_id = ? AND instr(commands, ?) ORDER BY number DESC LIMIT 1',
      projectId,
      text,
    )
    return row !== undefined
  }
}
