/*
 * Converts a sample's settings between stored JSON, where numbers are texts, and typed fields.
 * Fields of type `Numeral` keep the form in which they were read, so "0" and "0.0" are written
 * back unchanged, while plain numbers are always written as reals. Volume is the one that changes
 * its unit: decibels in the JSON, linear gain in memory.
 */
import { Pitch } from '@quavella/qpitch/Pitch'
import { optional, text } from '@quavella/qutils/codecs'
import { dbToLinear, linearToDb, silentDb } from '@quavella/qutils/DbConversionHelpers'
import { valueData } from '@quavella/qutils/data'
import type { Json, JsonObject } from '@quavella/qutils/json'
import { formatReal, roundToPrecision } from '@quavella/qutils/numbers'
import type { KeyMapVersion } from './KeyMap.ts'
import { Numeral } from './Numeral.ts'

const optionalText = optional(text)
const optionalNumeral = (json: Json | undefined): Numeral | undefined => {
  const stored = optionalText.read(json)
  return stored === undefined ? undefined : Numeral.parse(stored)
}

/**
 * Reals, so a default is written with its decimals: "0.0", not "0".
 */
const zero = Numeral.real(0)
const centre = Numeral.real(0.5)

interface Loop {
  readonly loopStart?: Numeral
  readonly loopEnd?: Numeral
}

/** "2-" is a loop from second 2 on, "1.5-3" one between two times. */
function parseLoop(loop: string): Loop {
  if (!loop) return {}
  // An open end is kept as 0. "2-" is therefore written as "2-0", which reads back as the same
  // loop.
  if (loop.endsWith('-')) return { loopStart: Numeral.parse(loop.slice(0, -1)), loopEnd: Numeral.integer(0) }
  const [loopStart, loopEnd] = loop.split('-').map(Numeral.parse)
  // Numerals are objects, so a start of 0 passes this test; only a missing part fails, as in "2".
  if (!loopStart || !loopEnd) throw new SyntaxError(`Not a loop: ${loop}`)
  return { loopStart, loopEnd }
}

/** Rounded, or the last digits would change with each reading. Silence alone is a whole number: -1000. */
function formatDecibels(decibels: number): string {
  // A stored -6 becomes a gain and then decibels again, which may be off in the last digits.
  // Rounding first makes it "-6.0", and also lets the comparison with `silentDb` succeed.
  const rounded = roundToPrecision(decibels)
  return rounded === silentDb ? `${rounded}` : formatReal(rounded)
}

/** One recorded sample of an instrument and how it is played. */
export class SampleData extends valueData<{
  /** Zones refer to it. */
  name: string
  root?: Pitch | undefined
  /** A linear gain; stored in decibels. */
  volume: number
  /**
   * Not a `Numeral`, so "0" is written back as "0.0"; the same goes for `detune`.
   */
  offset: number
  duration?: Numeral | undefined
  originalDuration?: Numeral | undefined
  loopStart?: Numeral | undefined
  /**
   * 0 stands for a loop with an open end; undefined, together with `loopStart`, means no loop.
   */
  loopEnd?: Numeral | undefined
  fadeInDuration: Numeral
  fadeOutDuration: Numeral
  detune: number
  crossfade: Numeral
  crossfadeType: string
  pan: Numeral
  /**
   * Read as false for qv2, whatever the JSON says.
   */
  oneShot: boolean
  file: string
  /** Names the sample's audio on the service. */
  blobId?: string | undefined
}>() {
  /**
   * Every field may be missing. Without a volume the sample gets 0 dB, a gain of 1; without a pan
   * it sits at 0.5. Texts that are no number, pitch or loop throw.
   */
  static fromJson(json: JsonObject, version: KeyMapVersion): SampleData {
    const root = optionalText.read(json.root)
    const { loopStart, loopEnd } = parseLoop(optionalText.read(json.loop) ?? '')
    return new SampleData({
      name: optionalText.read(json.name) ?? 'name_not_defined',
      root: root === undefined ? undefined : Pitch.getByName(root),
      volume: dbToLinear(optionalNumeral(json.volume)?.value ?? 0),
      offset: optionalNumeral(json.offset)?.value ?? 0,
      duration: optionalNumeral(json.duration),
      originalDuration: optionalNumeral(json.originalDuration),
      loopStart,
      loopEnd,
      fadeInDuration: optionalNumeral(json.fadeinduration) ?? zero,
      fadeOutDuration: optionalNumeral(json.fadeoutduration) ?? zero,
      detune: optionalNumeral(json.detune)?.value ?? 1,
      crossfade: optionalNumeral(json.crossfade) ?? zero,
      crossfadeType: optionalText.read(json.crossfadetype) ?? 'linear',
      pan: optionalNumeral(json.pan) ?? centre,
      oneShot: version !== 'qv2' && (json.oneshot === 'true' || json.oneshot === true),
      file: optionalText.read(json.file) ?? 'file_not_defined',
      blobId: optionalText.read(json.blobId) || undefined,
    })
  }

  toJson(): JsonObject {
    const { root, duration, originalDuration, loopStart, loopEnd } = this
    // Absent values are written in different ways: `blobId` as null, a missing loop as an empty
    // text, while root and durations are left out. All of them read back as undefined.
    return {
      name: this.name,
      blobId: this.blobId ?? null,
      file: this.file,
      volume: formatDecibels(linearToDb(this.volume)),
      pan: `${this.pan}`,
      oneshot: `${this.oneShot}`,
      detune: formatReal(this.detune),
      offset: formatReal(this.offset),
      fadeinduration: `${this.fadeInDuration}`,
      fadeoutduration: `${this.fadeOutDuration}`,
      crossfade: `${this.crossfade}`,
      crossfadetype: this.crossfadeType,
      loop: loopStart ? `${loopStart}-${loopEnd ?? ''}` : '',
      ...(root && { root: root.toStringNoDash() }),
      ...(duration && { duration: `${duration}` }),
      ...(originalDuration && { originalDuration: `${originalDuration}` }),
    }
  }
}

/** The id of a sample's audio among the project's resources. */
export const getSampleId = (instrumentId: string, file: string): string => `${instrumentId}-${file}`
