/*
 * Takes the reference to a source loop from JSON and back, with the chord as text in between.
 */
import { Chord } from '@quavella/qpitch/Chord'
import { flag, number, optional, text } from '@quavella/qutils/codecs'
import { valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'

/** The loop that a piece of content was derived from. */
export class Ancestor extends valueData<{
  loopId: string
  /** The chord that the loop was in. */
  chord?: Chord | undefined
  /**
   * False when the JSON has no such flag.
   */
  shouldNotStretch: boolean
  stretchBpm?: number | undefined
}>() {
  static fromJson(json: JsonObject): Ancestor {
    const chord = optional(text).read(json.chord)
    return new Ancestor({
      loopId: text.read(json.loop_id),
      chord: chord === undefined ? undefined : Chord.parse(chord),
      shouldNotStretch: optional(flag).read(json.shouldNotStretch) ?? false,
      stretchBpm: optional(number).read(json.stretch_bpm),
    })
  }

  toJson(): JsonObject {
    const { loopId, chord, shouldNotStretch, stretchBpm } = this
    // The keys mix two spellings, and `fromJson` reads exactly these, so they have to change
    // together. A missing chord is written as null, while a missing tempo leaves its key out.
    return {
      loop_id: loopId,
      chord: chord?.toString() ?? null,
      shouldNotStretch,
      ...(stretchBpm !== undefined && { stretch_bpm: stretchBpm }),
    }
  }
}
