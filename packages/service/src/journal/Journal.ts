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

/** Bytes of commands that are read at once, or those of a single entry. */
const mostAtOnce = 8_000_000
/** Bytes of commands that count as short, as most do. The index of long ones knows this number, too. */
const short = 1000
/**
 * Bytes that all longer commands of one member may have in a project. To change the tempo of 2,000 regions takes 1.4
 * million. With much more than this, nobody could open the project any more.
 */
const room = 100_000_000

/** Every edit of every project, numbered 1, 2, 3, … in each. */
export class Journal {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  /**
   * The newest entries from `first` to `last`, in ascending order: `count` of them, or fewer when they are long, but at
   * least one.
   */
  entries(projectId: string, first: number, last: number, count: number): StoredEntry[] {
    const rows = this.#database.each<EntryRow>(
      `${selectEntries} WHERE project_id = ? AND number BETWEEN ? AND ? ORDER BY number DESC LIMIT ?`,
      projectId,
      first,
      last,
      count,
    )
    const found: StoredEntry[] = []
    let length = 0
    for (const row of rows) {
      length += row.opData.length
      if (found.length > 0 && length > mostAtOnce) break
      found.push(entryOf(row))
    }
    return found.reverse()
  }

  /** All entries with these numbers, which may be very many. */
  *read(projectId: string, first: number, last: number): Generator<StoredEntry> {
    const rows = this.#database.each<EntryRow>(
      `${selectEntries} WHERE project_id = ? AND number BETWEEN ? AND ? ORDER BY number`,
      projectId,
      first,
      last,
    )
    for (const row of rows) yield entryOf(row)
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
      if (added.length > 0) {
        this.#database.run('UPDATE projects SET updated = ? WHERE id = ?', created, projectId)
      }
      if (added.some(({ opData }) => Buffer.byteLength(opData) > short)) this.#checkRoom(projectId, author)
      return { stored, added }
    })
  }

  #checkRoom(projectId: string, { id }: User) {
    const long = this.#database.get<{ bytes: number }>(
      `SELECT sum(octet_length(commands)) AS bytes FROM journal
        WHERE project_id = ? AND user_id = ? AND octet_length(commands) > ${short}`,
      projectId,
      id,
    )
    if (long && long.bytes > room) {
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
