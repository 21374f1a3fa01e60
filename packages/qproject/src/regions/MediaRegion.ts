/*
 * Keeps the window of a region whose content counts in seconds, while its place and length on the
 * time line count in beats; the tempo converts between the two. The trims and `stretch` hand new
 * values to `modify`, which runs `constrain` on any real change. Neither trim clamps its own
 * delta, so callers ask `clampTrimStart` or `clampTrimEnd` first.
 */
import { number, type Values } from '@quavella/qutils/codecs'
import type { JsonObject } from '@quavella/qutils/json'
import { clamp, roundToPrecision } from '@quavella/qutils/numbers'
import { minLength, Region, type RegionFields, readRegion } from './Region.ts'
import { mediaFields } from './regionFields.ts'

export type MediaFields = RegionFields & Values<typeof mediaFields>

/** A region over content that runs in seconds: audio or video. */
export abstract class MediaRegion<Fields extends MediaFields = MediaFields>
  extends Region<MediaFields | Fields>
  implements MediaFields
{
  readonly dataStart: number
  readonly dataEnd: number

  constructor(fields: MediaFields) {
    super(fields)
    this.dataStart = fields.dataStart
    this.dataEnd = fields.dataEnd
  }

  /** Where the content ends, in its own seconds; none when that is not known. */
  protected abstract readonly mediaEnd: number | undefined

  get dataDuration(): number {
    return this.dataEnd - this.dataStart
  }

  get dataLength(): number {
    return this.beatsOf(this.dataDuration)
  }

  /** Lengths are converted by themselves: as the distance of two positions they would lose digits. */
  protected beatsOf(seconds: number): number {
    return roundToPrecision(seconds * this.tempo.beatsPerSecond)
  }

  protected secondsOf(beats: number): number {
    return beats / this.tempo.beatsPerSecond
  }

  constrain(): this {
    const { dataLength } = this
    const length = Math.max(this.length, minLength)
    const dataStart = Math.max(this.dataStart, 0)
    // A window longer than the region is cut at its end: at 2 beats per second, a region of 2
    // beats over seconds 0 to 4 keeps 0 to 1. A shorter window stays, as the region then loops it.
    const covered = clamp(dataLength, minLength, length)
    const dataEnd = covered === dataLength ? this.dataEnd : dataStart + this.secondsOf(covered)
    const isWithin = length === this.length && dataStart === this.dataStart && dataEnd === this.dataEnd
    return (isWithin ? this : this.copy({ length, dataStart, dataEnd })).constrainFades()
  }

  trimStart(delta: number): this {
    if (delta === 0) return this
    return this.modify({
      dataStart: this.dataStart + this.secondsOf(delta),
      length: this.length - delta,
      startBeat: this.startBeat + delta,
    })
  }

  clampTrimStart(delta: number, guardTrackStart = true, leastLength = minLength): number {
    // The content has nothing before second 0, and `0 - x` gives 0 where `-x` would give negative
    // zero.
    const clamped = Math.min(Math.max(delta, 0 - this.beatsOf(this.dataStart)), this.dataLength - leastLength)
    return guardTrackStart ? Math.max(clamped, this.tempo.startBeat - this.startBeat) : clamped
  }

  trimEnd(delta: number): this {
    if (delta === 0) return this
    const dataEnd = this.dataEnd + this.secondsOf(delta)
    // A loop keeps its length and only repeats a longer or shorter window.
    return this.modify(this.hasLoop ? { dataEnd } : { dataEnd, length: this.length + delta })
  }

  clampTrimEnd(delta: number, leastLength = minLength): number {
    // With an unknown media end the window's own end stands in, so the upper limit is 0: it can
    // shrink but not grow.
    const { dataEnd, mediaEnd = dataEnd } = this
    return Math.min(Math.max(delta, leastLength - this.dataLength), this.beatsOf(mediaEnd - dataEnd))
  }

  /** The content itself is stretched elsewhere; here its window follows. */
  stretch(delta: number, _newDataId: string): this {
    if (delta === 0) return this
    const present = Math.max(this.length, minLength)
    // One call changes the length tenfold at most, either way.
    const length = Math.max(clamp(this.length + delta, present * 0.1, present * 10), minLength)
    const ratio = length / present
    return this.modify({ dataStart: this.dataStart * ratio, dataEnd: this.dataEnd * ratio, length })
  }
}

export function readMediaRegion(json: JsonObject) {
  // The result still lacks content and tempo, which the caller adds.
  const fields = readRegion(mediaFields, json)
  // Only notes were ever stored without fades.
  for (const fade of [json.fade_in_beats, json.fade_out_beats]) number.read(fade)
  return fields
}
