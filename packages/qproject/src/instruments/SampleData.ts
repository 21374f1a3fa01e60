/*
 * Turns the stored record of a sample, whose numbers are texts, into typed fields and back.
 * Reading supplies a default for most missing entries, converts the volume from decibels to a
 * linear gain and splits the loop text in two. Writing reverses these steps. Numbers held as
 * numerals come back in the notation they were read in, while volume, offset and detune are
 * formatted anew.
 */
import { Pitch } from '@quavella/qpitch/Pitch'
import { optional, text } from '@quavella/qutils/codecs'
import { dbToLinear, linearToDb, silentDb } from '@quavella/qutils/DbConversionHelpers'
import { valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'
import { formatReal, parseNumber, roundToPrecision } from '@quavella/qutils/numbers'
import type { KeyMapVersion } from './KeyMap.ts'
import { Numeral } from './Numeral.ts'

const zero = Numeral.real(0)

/**
 * parseLoop sets both ends or neither.
 */
interface Loop {
  readonly loopStart?: Numeral
  readonly loopEnd?: Numeral
}

/** "2-" is a loop from second 2 on, "1.5-3" one between two times. */
function parseLoop(loop: string): Loop {
  if (!loop) return {}
  // An open end is held as 0, so "2-" is written back as "2-0", which reads as the same loop.
  if (loop.endsWith('-')) return { loopStart: Numeral.parse(loop.slice(0, -1)), loopEnd: Numeral.integer(0) }
  // Numeral.parse can be handed over bare because it refers to its class by name and not through
  // this.
  const [loopStart, loopEnd] = loop.split('-').map(Numeral.parse)
  // This asks whether a numeral is there, not whether it is zero: an object is truthy even with
  // the value 0, so "0-4" passes while a lone "5" throws.
  if (!loopStart || !loopEnd) throw new SyntaxError(`Not a loop: ${loop}`)
  return { loopStart, loopEnd }
}

/** Rounded, or the last digits would change with each reading. Silence alone is a whole number: -1000. */
function formatDecibels(decibels: number): string {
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
  offset: number
  duration?: Numeral | undefined
  originalDuration?: Numeral | undefined
  loopStart?: Numeral | undefined
  loopEnd?: Numeral | undefined
  fadeInDuration: Numeral
  fadeOutDuration: Numeral
  detune: number
  crossfade: Numeral
  crossfadeType: string
  pan: Numeral
  oneShot: boolean
  file: string
  /** Names the sample's audio on the service. */
  blobId?: string | undefined
}>() {
  static fromJson(json: JsonObject, version: KeyMapVersion): SampleData {
    const stored = (name: string) => optional(text).read(json[name])
    // Undefined is passed on for a missing entry, so that each field can choose its own default or
    // stay unset.
    const numeral = (name: string) => {
      const found = stored(name)
      return found === undefined ? undefined : Numeral.parse(found)
    }
    const root = stored('root')
    // Without a loop text, parseLoop adds no fields at all. A missing volume counts as 0 dB, a
    // gain of 1. One-shot is ignored for version qv2; otherwise both the text "true" and the
    // boolean are accepted, and toJson writes the text. An empty blobId becomes undefined and is
    // later written as null.
    return new SampleData({
      name: stored('name') ?? 'name_not_defined',
      root: root === undefined ? undefined : Pitch.getByName(root),
      volume: dbToLinear(parseNumber(stored('volume') ?? '0')),
      offset: parseNumber(stored('offset') ?? '0'),
      duration: numeral('duration'),
      originalDuration: numeral('originalDuration'),
      ...parseLoop(stored('loop') ?? ''),
      fadeInDuration: numeral('fadeinduration') ?? zero,
      fadeOutDuration: numeral('fadeoutduration') ?? zero,
      detune: parseNumber(stored('detune') ?? '1'),
      crossfade: numeral('crossfade') ?? zero,
      crossfadeType: stored('crossfadetype') ?? 'linear',
      pan: numeral('pan') ?? Numeral.real(0.5),
      oneShot: version !== 'qv2' && (json.oneshot === 'true' || json.oneshot === true),
      file: stored('file') ?? 'file_not_defined',
      blobId: stored('blobId') || undefined,
    })
  }

  toJson(): JsonObject {
    const { root, duration, originalDuration, loopStart, loopEnd } = this
    // Root and the two durations are left out when unset. A duration of zero is still written,
    // because the check sees the numeral object and not its number.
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
