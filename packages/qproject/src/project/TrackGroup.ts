/*
 * Keeps a group's data and its ids of tracks, and moves them to and from JSON under the same five
 * field names. Edits go through `copy`, so a holder must store the group that comes back.
 */
import { list, number, text } from '@quavella/qutils/codecs'
import { data } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'

export const trackGroupTypes = [
  'bass',
  'lead',
  'drums',
  'vocal',
  'harmonics',
  'fx',
  'other',
  'recording',
] as const
export type TrackGroupType = (typeof trackGroupTypes)[number]

/** A named group of tracks; a track may be in several groups or in none. */
export class TrackGroup extends data<{
  id: string
  index: number
  name: string
  type: TrackGroupType
  /** In the order of addition. */
  trackIds: readonly string[]
}>() {
  static fromJson(json: JsonObject): TrackGroup {
    // Comparing with the listed names narrows the text to the union without a cast: 'drums'
    // passes, 'drum' finds nothing and throws.
    const type = trackGroupTypes.find((name) => name === text.read(json.type))
    if (!type) throw new TypeError(`Not a track group type: ${json.type}`)
    return new TrackGroup({
      id: text.read(json.id),
      index: number.read(json.index),
      name: text.read(json.name),
      type,
      trackIds: list(text).read(json.trackIds),
    })
  }

  toJson(): JsonObject {
    const { id, index, name, type, trackIds } = this
    return { id, index, name, type, trackIds }
  }

  addTrackId(trackId: string): TrackGroup {
    return this.copy({ trackIds: [...this.trackIds, trackId] })
  }

  /**
   * Drops each occurrence of the id, as `addTrackId` does not look for duplicates.
   */
  removeTrackId(trackId: string): TrackGroup {
    return this.copy({ trackIds: this.trackIds.filter((id) => id !== trackId) })
  }
}
