/*
 * Reads, writes and queries the zones that tie a sample to keys and velocities. Both are stored as
 * text ranges that share `parseBounds`; keys become a list of pitches, velocities a pair of
 * numerals. Writing goes the other way and joins neighbouring pitches into ranges again.
 */
import { Pitch } from '@quavella/qpitch/Pitch'
import { optional, text } from '@quavella/qutils/codecs'
import { data } from '@quavella/qutils/data'
import { equals } from '@quavella/qutils/equals'
import type { JsonObject } from '@quavella/qutils/json'
import { parseNumber } from '@quavella/qutils/numbers'
import { Numeral } from './Numeral.ts'

const optionalText = optional(text)

/** The ends of "a-b"; one that is missing, as in "a-", "-b" or "*", is left open. */
function parseBounds(range: string): [string | undefined, string | undefined] {
  if (range === '*') return [undefined, undefined]
  // Without a dash `high` takes the value of `low`, so "C4" is a range of one. In "C4-" it is an
  // empty text, which the next line turns into an open end. Only the first dash splits: "C4-E4-G4"
  // leaves "E4-G4", which is no pitch name and throws.
  const [, low, high = low] = /^([^-]*)(?:-(.*))?$/.exec(range) ?? []
  return [low || undefined, high || undefined]
}

const allKeys = Array.from({ length: 128 }, (_, key) => Pitch.fromMidi(key))

/** Reads ranges of pitches, as "C1-E1,G2". */
function parseKeys(keys: string): Pitch[] {
  const ranges = keys.split(',').map((range) => {
    const [low, high] = parseBounds(range)
    const keyOf = (name: string) => Pitch.getByName(name).midiPitch
    // `slice` excludes its end, hence the + 1: if C4 to E4 are the indexes n to n + 4, the slice
    // runs to n + 5.
    return allKeys.slice(low === undefined ? 0 : keyOf(low), high === undefined ? undefined : keyOf(high) + 1)
  })
  const [first = [], ...others] = ranges
  // The set compares by identity, which works because all ranges take their pitches from
  // `allKeys`. "C4-E4,D4" gives five pitches, not six.
  return others.length === 0 ? first : [...new Set(ranges.flat())]
}

function serializePitches(keys: readonly Pitch[]): string {
  const ranges: [Pitch, Pitch][] = []
  for (const key of keys) {
    const range = ranges.at(-1)
    // A pitch one above the last end extends that range, a repeated one is skipped, and anything
    // else opens a new range. A single key is written with both ends, as "G4-G4".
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
    // `fields` comes last and overrides the defaults, even with an explicit undefined. That is why
    // `fromJson` leaves a missing bound out altogether.
    super({ keys: allKeys, minVelocity: Numeral.integer(0), maxVelocity: Numeral.integer(1), ...fields })
  }

  static fromJson(json: JsonObject): KeyZone {
    const key = optionalText.read(json.key)
    const velocity = optionalText.read(json.velocity) ?? ''
    // So a zone is written that had no velocities: it still has none.
    const [min, max] = velocity === '0-1' ? [] : parseBounds(velocity)
    return new KeyZone({
      keys: key === undefined ? [] : parseKeys(key),
      sample: text.read(json.sample),
      ...(min !== undefined && { minVelocity: Numeral.real(parseNumber(min)) }),
      ...(max !== undefined && { maxVelocity: Numeral.real(parseNumber(max)) }),
      group: optionalText.read(json.group),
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

  takesVelocity(velocity: number): boolean {
    // With the lower bound excluded, zones that meet at 0.5 never both take that velocity.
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
