/*
 * Turns the metadata entries of a region from JSON into typed values and back. readRegionMetadata
 * picks a reader by the entry's `type`. The readers throw on a value they don't accept, and that
 * function catches the error and keeps the raw JSON in an UnknownRegionMetadata instead. Each
 * class writes itself with toJson, and regionMetadataAs joins both directions into one member of a
 * larger JSON object.
 */
import { Logger } from '@quavella/qlogger/Logger'
import { flag, list, type Members, number, object, optional, text } from '@quavella/qutils/codecs'
import { data, valueData } from '@quavella/qutils/data'
import { sameFields } from '@quavella/qutils/equals'
import type { JsonObject } from '@quavella/qutils/json'
import { SortedMap } from '@quavella/qutils/SortedMap'

export type RegionMetadata = DrummerRegionMetadata | NoteTempoMetadata | UnknownRegionMetadata
export type RegionMetadataType = RegionMetadata['type']

const logger = new Logger('RegionMetadata')

/** Reads a name that must be one of a few. */
const nameOf =
  <Name extends string>(...names: readonly Name[]) =>
  (json: unknown): Name => {
    // Compares strictly, so a name in another case or a missing value is refused.
    const found = names.find((name) => name === json)
    if (found === undefined) throw new TypeError(`None of ${names}: ${json}`)
    return found
  }

/**
 * The list serves twice: it checks at run time, and NoteTempo is derived from it, so a name added
 * here widens both.
 */
const readNoteTempo = nameOf('sixteenth', 'eighth', 'eighthTriplet')
export type NoteTempo = ReturnType<typeof readNoteTempo>

/** Whether the notes are sixteenths, eighths or triplets. */
export class NoteTempoMetadata extends valueData<{ version: string; noteTempo: NoteTempo }>() {
  /**
   * The literal type lets a check of `type` narrow a RegionMetadata to this class.
   */
  get type() {
    return 'NoteTempo' as const
  }

  toJson(): JsonObject {
    return { version: this.version, type: this.type, note_tempo: this.noteTempo }
  }
}

const readPatternTime = nameOf('Common', 'HalfTime', 'DoubleTime')
const readControlType = nameOf('COMPLEXITY', 'LOUDNESS', 'FILLS', 'HUMANISE')

/** One pattern that the drummer plays. */
export class SelectedDrummerPattern extends valueData<{
  patternId: string
  drummerPatternTime: ReturnType<typeof readPatternTime>
  enabled: boolean
}>() {
  static fromJson(json: JsonObject): SelectedDrummerPattern {
    // Names the class instead of `this`, because DrummerRegionMetadata passes this method to `map`
    // as a bare function.
    return new SelectedDrummerPattern({
      patternId: text.read(json.pattern_id),
      drummerPatternTime: readPatternTime(json.drummer_pattern_time),
      enabled: flag.read(json.enabled),
    })
  }

  toJson(): JsonObject {
    const { patternId, drummerPatternTime, enabled } = this
    return { pattern_id: patternId, drummer_pattern_time: drummerPatternTime, enabled }
  }
}

/** How the drummer plays the region. */
export class DrummerRegionMetadata extends valueData<{
  version: string
  drummerPresetId: string
  drummerPatterns: readonly SelectedDrummerPattern[]
  /** By the control's name. */
  drummerControls: SortedMap<number>
}>() {
  get type() {
    return 'Drummer' as const
  }

  static fromJson(json: JsonObject): DrummerRegionMetadata {
    // Each name must be one that readControlType knows. A single other name makes the whole entry
    // unreadable, not just that control.
    const controls = Object.entries(object.read(json.drummer_controls))
    return new DrummerRegionMetadata({
      version: text.read(json.version),
      drummerPresetId: text.read(json.drummer_preset_id),
      drummerPatterns: list(object).read(json.drummer_patterns).map(SelectedDrummerPattern.fromJson),
      drummerControls: SortedMap.of(
        controls.map(([name, value]) => [readControlType(name), number.read(value)]),
      ),
    })
  }

  toJson(): JsonObject {
    return {
      version: this.version,
      type: this.type,
      drummer_preset_id: this.drummerPresetId,
      drummer_patterns: this.drummerPatterns.map((pattern) => pattern.toJson()),
      drummer_controls: Object.fromEntries(this.drummerControls),
    }
  }
}

/** What another client wrote; kept as it is. */
export class UnknownRegionMetadata extends data<{ json: JsonObject }>() {
  get type() {
    return 'Unknown' as const
  }

  /**
   * Hands back the JSON it was given, so an entry of a foreign type goes out under its own `type`,
   * not as 'Unknown'.
   */
  toJson(): JsonObject {
    return this.json
  }

  /**
   * Compares the JSON held, so two entries that were read separately can still be equal.
   */
  equals(other: unknown): boolean {
    return other instanceof UnknownRegionMetadata && sameFields(this.json, other.json)
  }
}

/** Never fails: what cannot be read is kept as unknown. */
export function readRegionMetadata(json: JsonObject): RegionMetadata {
  try {
    if (json.type === 'Drummer') return DrummerRegionMetadata.fromJson(json)
    if (json.type === 'NoteTempo') {
      return new NoteTempoMetadata({
        version: text.read(json.version),
        noteTempo: readNoteTempo(json.note_tempo),
      })
    }
    // An entry already marked 'Unknown' is expected and passes without a log line. Other types
    // throw, only to reach the log below.
    if (json.type !== 'Unknown') throw new TypeError(`Not a region metadata type: ${json.type}`)
  } catch (error) {
    // The error ends here. A NoteTempo entry with a note_tempo of 'quarter', for example, is
    // logged and then kept whole as unknown.
    logger.debug(`Failed to parse RegionMetadata: ${error}`)
  }
  return new UnknownRegionMetadata({ json })
}

/** All metadata of a region, under this name; left out when there is none. */
export const regionMetadataAs = (name: string): Members<readonly RegionMetadata[]> => ({
  // With no entries the result has no member at all, so spreading it into a larger object adds
  // nothing.
  toMembers: (entries) => (entries.length === 0 ? {} : { [name]: entries.map((entry) => entry.toJson()) }),
  // A missing member reads as an empty list, which mirrors how an empty list is written.
  fromMembers: (form) => (optional(list(object)).read(form[name]) ?? []).map(readRegionMetadata),
})
