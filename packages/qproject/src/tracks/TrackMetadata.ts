/*
 * Reads and writes the metadata entries of a track. readTrackMetadata tries the one known type and
 * falls back to an object that holds the raw JSON, which toJson later returns untouched.
 */
import { Logger } from '@quavella/qlogger/Logger'
import { integer, list, optional, text } from '@quavella/qutils/codecs'
import { data, valueData } from '@quavella/qutils/data'
import { sameFields } from '@quavella/qutils/equals'
import type { JsonObject } from '@quavella/qutils/json'

export type TrackMetadataType = 'DrumLaneLayout' | 'Unknown'
export type TrackMetadata = DrumLaneLayoutTrackMetadata | UnknownTrackMetadata

const logger = new Logger('TrackMetadata')

/** The order of a drum editor's lanes. */
export class DrumLaneLayoutTrackMetadata extends valueData<{
  version: string
  orderedLaneMidiPitches: readonly number[]
}>() {
  /**
   * Declared as the whole union, so checking `type` doesn't narrow a TrackMetadata; `instanceof`
   * does.
   */
  get type(): TrackMetadataType {
    return 'DrumLaneLayout'
  }

  static fromJson(json: JsonObject): DrumLaneLayoutTrackMetadata {
    const pitches = optional(list(integer)).read(json.ordered_lane_midi_pitches) ?? []
    // The Set drops repeated pitches and keeps the first place of each: 38, 42, 38 becomes 38, 42.
    // A missing list gives an empty layout.
    return new DrumLaneLayoutTrackMetadata({
      version: text.read(json.version),
      orderedLaneMidiPitches: [...new Set(pitches)],
    })
  }

  toJson(): JsonObject {
    return { version: this.version, type: this.type, ordered_lane_midi_pitches: this.orderedLaneMidiPitches }
  }
}

/** What another client wrote; kept as it is. */
export class UnknownTrackMetadata extends data<{ metadata: JsonObject }>() {
  get type(): TrackMetadataType {
    return 'Unknown'
  }

  toJson(): JsonObject {
    return this.metadata
  }

  equals(other: unknown): boolean {
    return other instanceof UnknownTrackMetadata && sameFields(this.metadata, other.metadata)
  }
}

/** Never fails: what cannot be read is kept as unknown. */
export function readTrackMetadata(json: JsonObject): TrackMetadata {
  try {
    if (json.type === 'DrumLaneLayout') return DrumLaneLayoutTrackMetadata.fromJson(json)
    // Throws only to share the log line below; an entry marked 'Unknown' skips it.
    if (json.type !== 'Unknown') throw new TypeError(`Not a track metadata type: ${json.type}`)
  } catch (error) {
    logger.debug(`Failed to parse TrackMetadata: ${error}`)
  }
  return new UnknownTrackMetadata({ metadata: json })
}
