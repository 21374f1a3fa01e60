/*
 * Reads and writes a preset's catalogue entry, with a fallback for each missing field, and splits
 * its category path into the top level and the rest.
 */
import { flag, optional } from '@quavella/qutils/codecs'
import { valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'

const presetStatuses = ['published', 'pending', 'private', 'deleted'] as const
export type PresetStatus = (typeof presetStatuses)[number]

/**
 * The match is exact. A missing status arrives from fromJson as the text "undefined" and so ends
 * up private too.
 */
export const readPresetStatus = (text: string): PresetStatus =>
  presetStatuses.find((status) => status === text) ?? 'private'

/** What the catalogue says of a preset. */
export class PresetMetadata extends valueData<{
  previewUrl?: string | undefined
  status: PresetStatus
  /** The levels of the catalogue above the preset, joined by "/". */
  category: string
  isNew: boolean
  isFeatured: boolean
}>() {
  static fromJson(json: JsonObject): PresetMetadata {
    const { previewUrl } = json
    return new PresetMetadata({
      previewUrl: previewUrl === undefined || previewUrl === null ? undefined : String(previewUrl),
      status: readPresetStatus(String(json.status)),
      // A missing category reads as "null"; stored presets bear that name.
      category: String(json.category ?? null),
      isNew: optional(flag).read(json.isNew) ?? false,
      isFeatured: optional(flag).read(json.isFeatured) ?? false,
    })
  }

  toJson(): JsonObject {
    // An unset preview address is written as null, since JSON has no undefined.
    const { previewUrl = null, status, category, isNew, isFeatured } = this
    return { previewUrl, status, category, isNew, isFeatured }
  }

  get topCategoryName(): string {
    // Splitting gives at least one piece, even for an empty text, so the cast holds.
    return this.category.split('/', 1)[0] as string
  }

  /**
   * "A/B/C" gives "B/C", and a category of one level gives an empty text.
   */
  get subCategoryName(): string {
    return this.category.split('/').slice(1).join('/')
  }
}
