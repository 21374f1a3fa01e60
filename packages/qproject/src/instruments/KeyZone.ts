/*
 * Reads a zone's keys and velocity limits from their compact stored texts and writes them back.
 * Reading splits each range into its two bounds, fills open ends with the lowest or highest value,
 * and lists every key in between. Writing goes the other way and folds neighbouring keys into
 * ranges. The velocity limits are numerals, so that their written form outlives the trip.
 */
import { Pitch } from '@quavella/qpitch/Pitch'
import { optional, text } from '@quavella/qutils/codecs'
import { data } from '@quavella/qutils/data'
import { equals } from '@quavella/qutils/equals'
import type { JsonObject } from '@quavella/qutils/json'
import { Numeral } from './Numeral.ts'

/** The ends of "a-b"; one that is missing, as in "a-", "-b" or "*", is left open. */
function parseBounds(range: string): [string | undefined, string | undefined] {
  if (range === '*') return [undefined, undefined]
  // A lone "C1" gives both ends, since high falls back to low. In "C1-" the second group matches
  // as an empty text, so no fallback happens and the end stays open.
  const [, low, high = low] = /^([^-]*)(?:-(.*))?$/.exec(range) ?? []
  return [low || undefined, high || undefined]
}

const allKeys = keysBetween(Pitch.LOWEST, Pitch.HIGHEST)

/**
 * Both ends are included: MIDI pitches 60 to 62 give 3 keys. If low lies above high, the list is
 * empty.
 */
function keysBetween(low: Pitch, high: Pitch): Pitch[] {
  const count = Math.max(0, high.midiPitch - low.midiPitch + 1)
  return Array.from({ length: count }, (_, index) => Pitch.fromMidi(low.midiPitch + index))
}

/** Reads ranges of pitches, as "C1-E1,G2". */
function parseKeys(keys: string): Pitch[] {
  const ranges = keys.split(',').map((range) => {
    const [low, high] = parseBounds(range)
    return keysBetween(
      low === undefined ? Pitch.LOWEST : Pitch.getByName(low),
      high === undefined ? Pitch.HIGHEST : Pitch.getByName(high),
    )
  })
  // Keys stay in the order in which the ranges name them.
  return [...new Set(ranges.flat())]
}

function serializePitches(keys: readonly Pitch[]): string {
  const ranges: [Pitch, Pitch][] = []
  for (const key of keys) {
    const range = ranges.at(-1)
    // Only the end of the latest range is compared, so ascending keys give the shortest text:
    // pitches 36, 37, 38, 43 become two ranges, 36 to 38 and 43 to 43. A repeat of the latest key
    // is skipped.
    if (range && key.midiPitch === range[1].midiPitch + 1) range[1] = key
    else if (key.midiPitch !== range?.[1].midiPitch) ranges.push([key, key])
  }
  return ranges.map(([first, last]) => `${first.toStringNoDash()}-${last.toStringNoDash()}`).join(',')
}

interface Optional {
  minVelocity: Numeral
  maxVelocity: Numeral
  group?: string | undefined
}

/** The keys and velocities at which a sample sounds. */
export class KeyZone extends data<{ keys: readonly Pitch[]; sample: string } & Optional>() {
  constructor(fields: { keys?: readonly Pitch[]; sample: string } & Partial<Optional>) {
    // The fields come last and win, even when one is explicitly undefined. That is why fromJson
    // leaves out a velocity limit it has not found.
    super({ keys: allKeys, minVelocity: Numeral.integer(0), maxVelocity: Numeral.integer(1), ...fields })
  }

  static fromJson(json: JsonObject): KeyZone {
    const key = optional(text).read(json.key)
    const velocity = optional(text).read(json.velocity) ?? ''
    // So a zone is written that had no velocities: it still has none.
    const [min, max] = velocity === '0-1' ? [] : parseBounds(velocity)
    return new KeyZone({
      keys: key === undefined ? [] : parseKeys(key),
      sample: text.read(json.sample),
      ...(min !== undefined && { minVelocity: Numeral.real(Numeral.parse(min).value) }),
      ...(max !== undefined && { maxVelocity: Numeral.real(Numeral.parse(max).value) }),
      group: optional(text).read(json.group),
    })
  }

  toJson(): JsonObject {
    return {
      key: serializePitches(this.keys),
      sample: this.sample,
      velocity: `${this.minVelocity}-${this.maxVelocity}`,
      ...(this.group !== undefined && { group: this.group }),
    }
  }

  /**
   * The lower limit is exclusive and the upper one inclusive, so zones 0-0.5 and 0.5-1 do not both
   * take velocity 0.5; the first does.
   */
  takesVelocity(velocity: number): boolean {
    return this.minVelocity.value < velocity && velocity <= this.maxVelocity.value
  }

  /** The sample does not count. */
  equals(other: unknown): boolean {
    return (
      other instanceof KeyZone &&
      equals(this.keys, other.keys) &&
      this.minVelocity.equals(other.minVelocity) &&
      this.maxVelocity.equals(other.maxVelocity) &&
      this.group === other.group
    )
  }
}
