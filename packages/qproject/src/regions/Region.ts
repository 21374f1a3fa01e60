import { type ITempo, isWithinReach } from '@quavella/qtime/ITempo'
import { text, type Values } from '@quavella/qutils/codecs'
import { equals, sameFields } from '@quavella/qutils/equals'
import type { Json, JsonObject } from '@quavella/qutils/json'
import { clamp } from '@quavella/qutils/numbers'
import type { AudioData } from '../content/AudioData.ts'
import type { NoteData } from '../content/NoteData.ts'
import type { VideoData } from '../content/VideoData.ts'
import { type RegionMetadata, type RegionMetadataType, regionMetadataAs } from './RegionMetadata.ts'
import { type FieldTable, readFields, type regionFields } from './regionFields.ts'

/** The least that a region and the window of its data last, in beats. */
export const minLength = 1 / 64

/** What every region has. */
export interface RegionFields extends Values<typeof regionFields> {
  readonly id: string
  readonly regionMetadata: readonly RegionMetadata[]
  /** The project's tempo. It doesn't count when regions are compared. */
  readonly tempo: ITempo
}

/** Names the fields of every region by themselves: within the generic classes it is open what `Fields` has. */
type Changes<Fields> = Partial<RegionFields | Fields>

export type RegionData = AudioData | NoteData | VideoData

/**
 * Content on a track's time line. The region plays a window of its data, again and again while it is longer
 * than the window. `modify` keeps all limits, `copy` takes the values as they are.
 */
export abstract class Region<Fields extends RegionFields = RegionFields> implements RegionFields {
  readonly id: string
  readonly startBeat: number
  readonly length: number
  readonly fadeInBeats: number
  readonly fadeOutBeats: number
  readonly name: string
  readonly muted: boolean
  readonly regionMetadata: readonly RegionMetadata[]
  readonly tempo: ITempo

  abstract readonly data: RegionData
  /** The beats that one pass of the window covers. */
  abstract readonly dataLength: number

  /** Field by field, several times faster than other values are made: a new tempo copies every region. */
  constructor(fields: RegionFields) {
    this.id = fields.id
    this.startBeat = fields.startBeat
    this.length = fields.length
    this.fadeInBeats = fields.fadeInBeats
    this.fadeOutBeats = fields.fadeOutBeats
    this.name = fields.name
    this.muted = fields.muted
    this.regionMetadata = fields.regionMetadata
    this.tempo = fields.tempo
  }

  /** Brings length, window and fades within their limits; the same region when they are. */
  abstract constrain(): this
  /** Refuses data of another kind. */
  abstract setData(data: RegionData): this
  /** Takes a change that `clampTrimStart` allows; a positive one makes the region start later. */
  abstract trimStart(delta: number): this
  /** Takes a change that `clampTrimEnd` allows; a positive one makes the region, or its loop, longer. */
  abstract trimEnd(delta: number): this
  abstract clampTrimStart(delta: number, guardTrackStart?: boolean, minLength?: number): number
  abstract clampTrimEnd(delta: number, minLength?: number): number
  /** Lengthens by `delta` beats and stretches the content with it; new content gets the given id. */
  abstract stretch(delta: number, newDataId: string): this
  /** The pieces in order, each under a new id. Refuses a beat that `canSplit` refuses. */
  abstract split(createId: () => string, beat: number): this[]
  abstract toJson(): JsonObject

  copy(changes: Changes<Fields>): this {
    const copy = new (this.constructor as new (fields: this) => this)(this)
    const fields = copy as object as Record<string, unknown>
    for (const name in changes) fields[name] = changes[name as keyof typeof changes]
    return copy
  }

  /** The values as they are; the same region when none differs. */
  set(changes: Changes<Fields>): this {
    // Runs for every region when the tempo changes: a loop makes no lists.
    for (const name in changes) {
      if (!equals(this[name as keyof this], changes[name as keyof typeof changes])) return this.copy(changes)
    }
    return this
  }

  modify(changes: Changes<Fields>): this {
    const changed = this.set(changes)
    return changed === this ? this : changed.constrain()
  }

  get endBeat(): number {
    return this.startBeat + this.length
  }

  /** In seconds. */
  get startPosition(): number {
    return this.tempo.beatToPosition(this.startBeat)
  }

  get endPosition(): number {
    return this.tempo.beatToPosition(this.endBeat)
  }

  /** Its content was looked for in vain. */
  get isLost(): boolean {
    return !this.data.isLoaded && !this.data.isLoading
  }

  /** The region repeats its window. */
  get hasLoop(): boolean {
    return this.length > this.dataLength + minLength
  }

  /** Where the first pass of the window ends on the time line: with the region, unless that repeats it. */
  get firstPassEnd(): number {
    return this.hasLoop ? this.startBeat + this.dataLength : this.endBeat
  }

  canSplit(beat: number): boolean {
    return this.startBeat < beat && beat < this.endBeat
  }

  /** Regions that only touch the span don't overlap it. */
  overlaps(from: number, to: number): boolean {
    return this.startBeat < to - 0.001 && this.endBeat > from + 0.001
  }

  /** The change that leaves room for the other fade. */
  clampFadeInBeats(delta: number): number {
    return clamp(delta, -this.fadeInBeats, this.length - this.fadeOutBeats - this.fadeInBeats)
  }

  clampFadeOutBeats(delta: number): number {
    return clamp(delta, -this.fadeOutBeats, this.length - this.fadeInBeats - this.fadeOutBeats)
  }

  /** Replaces what there was of the same type. */
  addRegionMetadata(metadata: RegionMetadata): this {
    const others = this.regionMetadata.filter(({ type }) => type !== metadata.type)
    return this.copy({ regionMetadata: [...others, metadata] })
  }

  removeRegionMetadata(type: RegionMetadataType): this {
    return this.copy({ regionMetadata: this.regionMetadata.filter((entry) => entry.type !== type) })
  }

  /** Brings the fades within the length; the last beats belong to the fade-out first. */
  protected constrainFades(): this {
    const fadeOutBeats = clamp(this.fadeOutBeats, 0, this.length)
    const fadeInBeats = clamp(this.fadeInBeats, 0, this.length - fadeOutBeats)
    const isWithin = fadeOutBeats === this.fadeOutBeats && fadeInBeats === this.fadeInBeats
    return isWithin ? this : this.copy({ fadeInBeats, fadeOutBeats })
  }

  /** What no song can have of it: a number that is none, or that lies out of reach. */
  get fault(): string | undefined {
    for (const name in this) {
      const value: unknown = this[name]
      if (typeof value === 'number' && !isWithinReach(value)) return `the ${name} ${value}`
    }
    return undefined
  }

  protected refuseSplit(beat: number): never {
    throw new RangeError(`split ${beat}`)
  }

  equals(other: unknown): boolean {
    if (this === other) return true
    if (!(other instanceof Region) || other.constructor !== this.constructor) return false
    return sameFields(this, other.copy({ tempo: this.tempo }))
  }
}

/** By start, then by length. */
export const compareRegions = (a: Region, b: Region): number =>
  a.startBeat - b.startBeat || a.length - b.length

/** Content by its id, as a reader of regions finds it. */
export interface Contents<Content> {
  get(id: string): Content | undefined
}

export const storedMetadata = regionMetadataAs('region_metadata')

/** What regions of every kind store in the same way. */
export function readRegion<Table extends FieldTable>(fields: Table, json: JsonObject) {
  const { v = null } = json
  if (v !== 1) throw new TypeError(`Bad version, please reload ${v}`)
  return {
    id: text.read(json.id),
    ...readFields(fields, json),
    regionMetadata: storedMetadata.fromMembers(json),
  }
}

/** Refuses a region whose content is not there. */
export function findContent<Content>(
  contents: Contents<Content>,
  id: Json | undefined,
  kind = 'data',
): Content {
  const content = contents.get(text.read(id))
  if (!content) throw new ReferenceError(`${kind} missing: ${id}`)
  return content
}
