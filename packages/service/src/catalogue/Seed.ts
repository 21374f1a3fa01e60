import { readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { JsonObject } from '@quavella/qutils/json'
import type { LoopRow, Preset1 } from '@quavella/qv_api_client/contract/catalogue'
import type { Notes } from '@quavella/qv_api_client/contract/content'

/**
 * What the catalogue brings along, in the folder `seed` and in the forms in which the service answers it:
 *
 * - `presets/*.json`: lists of `SeedPreset`
 * - `instruments.json`: the names of the sampled instruments by their ids
 * - `instruments/{id}/`: a key map, `keymap_l_single.json`, and the Ogg files that it names
 * - `loops/*.json`: lists of `SeedLoop`
 * - `loops/{id}.ogg`: the recording of a loop without parts
 * - `song/song.json`: a `SeedSong`, and beside it its recordings as `{id}.ogg` and its mix as `mix.mp3`
 *
 * Lists may be cut into any number of files. All of it is published.
 */
export interface Seed {
  readonly presets: readonly SeedPreset[]
  readonly instruments: Readonly<Record<string, string>>
  readonly loops: readonly SeedLoop[]
}

export interface SeedPreset extends Omit<Preset1, 'created' | 'publishedAt' | 'statusString' | 'preview'> {
  /** Without one, the preset can't be listened to before it is chosen. */
  readonly preview?: SeedPreview
  /** Only plays the previews of others, and is not in the catalogue. */
  readonly isHidden?: true
}

/** A short phrase that shows the preset, played when somebody asks for it. */
export interface SeedPreview {
  readonly tempo: number
  readonly beats: number
  readonly notes: Notes
  /** LUFS of the phrase. */
  readonly loudness: number
  /** The preset whose instrument plays the notes, for one that has only effects. */
  readonly playedBy?: string
}

export interface SeedLoop {
  readonly row: LoopRow
  /** Created when this installation first has the loop, whatever the row says: the app shows it among the new ones. */
  readonly isNew?: true
  /**
   * What plays the loop, at any tempo and in any key; a note loop has one part. Drum kits keep their pitches in
   * every key. A loop without parts is a recording.
   */
  readonly parts?: readonly SeedPart[]
}

export interface SeedPart {
  readonly presetId: string
  readonly notes: Notes
  /** Decibels, 0 unless given. */
  readonly volume?: number
  /** From 0 for left to 1 for right, where the preset stands unless given. */
  readonly pan?: number
}

/** The song that newcomers find, as the app keeps one on the service. */
export interface SeedSong {
  readonly title: string
  /** The journal entry that makes it. */
  readonly commands: readonly JsonObject[]
  /** By the ids that they have in the journal. */
  readonly notes: Readonly<Record<string, JsonObject>>
  readonly recordings: readonly string[]
  /** Seconds that its mix lasts. */
  readonly mixDuration: number
}

export const seedFolder = resolve(import.meta.dirname, '../../seed')

export const readSeed = (): Seed => ({
  presets: readLists(join(seedFolder, 'presets')),
  instruments: readJson(join(seedFolder, 'instruments.json')),
  loops: readLists(join(seedFolder, 'loops')),
})

export const songFolder = join(seedFolder, 'song')

export const readSong = (): SeedSong => readJson(join(songFolder, 'song.json'))

const readJson = (file: string) => JSON.parse(readFileSync(file, 'utf8'))

const readLists = (folder: string) =>
  readdirSync(folder)
    .filter((name) => name.endsWith('.json'))
    .sort()
    .flatMap((name) => readJson(join(folder, name)))
