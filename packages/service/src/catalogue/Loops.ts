/*
 * Serves loops from two sources in one form. Published ones come from the seed and stay in memory,
 * while those of users are rows of the table `loops`, turned into a `SeedLoop` without parts. The
 * constructor also writes to the database, so `loop_arrivals` has to exist by then.
 */
import type { CatalogueView, LoopRow } from '@quavella/qv_api_client/contract/catalogue'
import type { Database } from '../storage/Database.ts'
import type { Seed, SeedLoop } from './Seed.ts'

interface OwnLoop {
  /** That of its recording among the stored files. */
  readonly id: string
  readonly name: string
  /** "Am"; empty for none. */
  readonly key: string
  /** A whole number; 0 is never stretched. */
  readonly tempo: number
  readonly beats: number
  readonly isOneShot: boolean
  readonly tags: readonly string[]
}

interface OwnLoopRow extends Omit<OwnLoop, 'isOneShot' | 'tags'> {
  readonly isOneShot: 0 | 1
  readonly tags: string
  readonly created: number
}

/**
 * Ends in its condition so that `find` can append another; the user's id is therefore the first
 * parameter.
 */
const selectLoops =
  'SELECT id, name, key, tempo, beats, is_one_shot AS isOneShot, tags, created FROM loops WHERE user_id = ?'

/**
 * The app reads a row by position, so the order matters. The time has to stay last, where
 * `#arrive` replaces it in published rows.
 */
const describeOwn = ({ id, name, key, tempo, beats, isOneShot, tags, created }: OwnLoopRow): SeedLoop => ({
  row: [
    id,
    name,
    1,
    key,
    tempo,
    beats,
    '',
    isOneShot,
    0,
    JSON.parse(tags),
    [],
    null,
    0,
    0,
    0,
    new Date(created).toISOString(),
  ],
})

/** The loops that everybody has, and those that users have added for themselves. */
export class Loops {
  readonly #database: Database
  readonly #published: ReadonlyMap<string, SeedLoop>

  constructor(database: Database, { loops }: Seed) {
    this.#database = database
    this.#published = new Map(loops.map((loop) => [loop.row[0], this.#arrive(loop)]))
  }

  /** Gives a new loop the time at which it came here. */
  #arrive(loop: SeedLoop): SeedLoop {
    if (!loop.isNew) return loop
    const [id] = loop.row
    // Ignoring a repeated insert keeps the time of the first start that had this loop; later
    // starts read the same one back.
    this.#database.run('INSERT OR IGNORE INTO loop_arrivals VALUES (?, ?)', id, Date.now())
    const arrival = this.#database.get<{ time: number }>(
      'SELECT time FROM loop_arrivals WHERE loop_id = ?',
      id,
    )
    const created = new Date(arrival?.time ?? 0).toISOString()
    return { ...loop, row: loop.row.with(-1, created) as unknown as LoopRow }
  }

  view(view: CatalogueView, userId: number): LoopRow[] {
    // Any other view, such as that of pending entries, is empty for loops.
    const loops =
      view === 'public' ? [...this.#published.values()] : view === 'user' ? this.#ownLoops(userId) : []
    return loops.map(({ row }) => row)
  }

  #ownLoops(userId: number): SeedLoop[] {
    return this.#database.all<OwnLoopRow>(selectLoops, userId).map(describeOwn)
  }

  /** None when nobody has it, or only somebody else. */
  find(id: string, userId?: number): SeedLoop | undefined {
    // Published loops win over a user's own with the same id.
    const published = this.#published.get(id)
    if (published || userId === undefined) return published
    const row = this.#database.get<OwnLoopRow>(`${selectLoops} AND id = ?`, userId, id)
    return row && describeOwn(row)
  }

  /**
   * Asks about the loops of all users, but not about published ones.
   */
  has(id: string): boolean {
    return this.#database.get('SELECT 1 FROM loops WHERE id = ?', id) !== undefined
  }

  add(userId: number, { id, name, key, tempo, beats, isOneShot, tags }: OwnLoop) {
    this.#database.run(
      `INSERT INTO loops (id, user_id, name, key, tempo, beats, is_one_shot, tags, created)
        VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      id,
      userId,
      name,
      key,
      tempo,
      beats,
      Number(isOneShot),
      JSON.stringify(tags),
      Date.now(),
    )
  }
}
