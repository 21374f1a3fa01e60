/*
 * Keeps published presets in memory and those of users in the table `presets`, and answers both as
 * `Preset1`. Lookups by id in `findPublished` and `describe` see only the published ones; `view`
 * lists either kind, together with the instruments. `save` and `delete` touch only rows of the
 * user they are given.
 */
import type { Values } from '@quavella/qutils/codecs'
import type {
  CatalogueStatus,
  CatalogueView,
  Preset1,
  PresetsAndInstruments,
  presetCalls,
} from '@quavella/qv_api_client/contract/catalogue'
import { ServiceError } from '../requests/ServiceError.ts'
import type { Database } from '../storage/Database.ts'
import type { Seed, SeedPreset } from './Seed.ts'

interface PresetRow {
  readonly id: string
  readonly status: CatalogueStatus
  readonly preset: string
  readonly created: number
}

const selectPresets = 'SELECT id, status, preset, created FROM presets'

/**
 * Reduces the preview to whether there is one; its notes stay on the service.
 */
export const describePublished = ({ preview, isHidden, ...preset }: SeedPreset): Preset1 => ({
  ...preset,
  preview: preview !== undefined,
  statusString: 'published',
  created: 0,
  publishedAt: 0,
})

/**
 * The columns come after the stored JSON and so win over it.
 */
const describeOwn = ({ id, status, preset, created }: PresetRow): Preset1 => ({
  ...JSON.parse(preset),
  id,
  statusString: status,
  created,
  publishedAt: 0,
  preview: false,
})

/** The presets that everybody has, and those that users have saved. */
export class Presets {
  readonly #database: Database
  readonly #published: ReadonlyMap<string, SeedPreset>
  readonly #publicView: readonly Preset1[]
  readonly #instruments: Seed['instruments']

  constructor(database: Database, { presets, instruments }: Seed) {
    this.#database = database
    this.#published = new Map(presets.map((preset) => [preset.id, preset]))
    // Hidden presets are missing only here. They stay in `#published`, since previews of others
    // are played with them.
    this.#publicView = presets.filter(({ isHidden }) => !isHidden).map(describePublished)
    this.#instruments = instruments
  }

  findPublished(id: string): SeedPreset | undefined {
    return this.#published.get(id)
  }

  hasInstrument(id: string): boolean {
    // An own property is asked for, so an id such as "constructor" is not taken for an instrument.
    return Object.hasOwn(this.#instruments, id)
  }

  /** A published one with everything that the app needs to play it. */
  describe(id: string): Preset1 {
    const preset = this.#published.get(id)
    if (preset) return describePublished(preset)
    throw new Error(`The catalogue lacks the preset ${id}.`)
  }

  view(view: CatalogueView, userId: number, origin: string): PresetsAndInstruments {
    const presets = this.#presetsOf(view, userId)
    const played = new Set(presets.map(({ sampledInstrumentId }) => sampledInstrumentId))
    // The public view lists every instrument, used or not; the others list just those that their
    // presets play.
    const instruments = Object.entries(this.#instruments)
      .filter(([id]) => view === 'public' || played.has(id))
      .map(([id, name]) => ({
        id,
        name,
        statusString: 'published' as const,
        assetsUrl: `${origin}/user-assets/si/v2/${id}/`,
      }))
    return { presets, instruments }
  }

  #presetsOf(view: CatalogueView, userId: number): readonly Preset1[] {
    if (view === 'public') return this.#publicView
    // Views other than "public" and "user" get the pending presets of all users, whatever `userId`
    // is.
    const rows =
      view === 'user'
        ? this.#database.all<PresetRow>(`${selectPresets} WHERE user_id = ?`, userId)
        : this.#database.all<PresetRow>(`${selectPresets} WHERE status = 'pending'`)
    return rows.map(describeOwn)
  }

  /** Keeps the preset for its user, in place of an earlier one with its id. Publishing has to be granted first. */
  save(userId: number, preset: Values<typeof presetCalls.save.fields>): Preset1 {
    const { id, statusString, publishedAt, preview, ...rest } = preset
    // A preset sent as published is stored as pending; any status but these two becomes private.
    const status = statusString === 'published' || statusString === 'pending' ? 'pending' : 'private'
    // No row changes in two cases: the id is a published one, which never reaches the database, or
    // the row has another user, which the condition of the upsert skips. Both end in the refusal
    // below. Updating leaves `created` as it was.
    const { changes } = this.#published.has(id)
      ? { changes: 0 }
      : this.#database.run(
          `INSERT INTO presets (id, user_id, status, preset, created) VALUES (?, ?, ?, ?, ?)
            ON CONFLICT DO UPDATE SET status = excluded.status, preset = excluded.preset
            WHERE user_id = excluded.user_id`,
          id,
          userId,
          status,
          JSON.stringify(rest),
          Date.now(),
        )
    if (changes === 0)
      throw new ServiceError('AccessDeniedException', 'This preset belongs to somebody else.')
    // Read back because an updated preset keeps the time of its first save.
    return describeOwn(this.#database.get<PresetRow>(`${selectPresets} WHERE id = ?`, id) as PresetRow)
  }

  /** Whether the user had such a preset. */
  delete(userId: number, id: string): boolean {
    return this.#database.run('DELETE FROM presets WHERE id = ? AND user_id = ?', id, userId).changes > 0
  }
}
