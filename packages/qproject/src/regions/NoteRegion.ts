import { ITempo } from '@quavella/qtime/ITempo'
import type { Values } from '@quavella/qutils/codecs'
import type { JsonObject } from '@quavella/qutils/json'
import { clamp } from '@quavella/qutils/numbers'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { renewContent } from '../content/LoadableResource.ts'
import { NoteBlob } from '../content/NoteBlob.ts'
import { NoteData } from '../content/NoteData.ts'
import type { TrackType } from '../TrackType.ts'
import {
  type Contents,
  findContent,
  minLength,
  Region,
  type RegionData,
  type RegionFields,
  readRegion,
  storedMetadata,
} from './Region.ts'
import { noteFields, plainRegion, writeFields } from './regionFields.ts'

interface NoteRegionFields extends RegionFields, Values<typeof noteFields> {
  readonly noteData: NoteData
}

/** Songs have the length of notes before their start. */
const { dataStartBeat, dataEndBeat, length, ...others } = noteFields
const storedFields = { dataStartBeat, dataEndBeat, length, ...others }

/** A window of notes on the time line. */
export class NoteRegion extends Region<NoteRegionFields> {
  readonly noteData: NoteData
  readonly dataStartBeat: number
  readonly dataEndBeat: number

  constructor(fields: NoteRegionFields) {
    super(fields)
    this.noteData = fields.noteData
    this.dataStartBeat = fields.dataStartBeat
    this.dataEndBeat = fields.dataEndBeat
  }

  /** The shortest region, without notes. */
  static empty(): NoteRegion {
    return new NoteRegion({
      ...plainRegion,
      id: createUuid(),
      noteData: NoteData.create(createUuid()),
      dataStartBeat: 0,
      dataEndBeat: 0,
      startBeat: 0,
      length: 0,
      tempo: new ITempo(),
    }).constrain()
  }

  /** Refuses a region whose notes are not among `noteDatas`. */
  static fromJson(json: JsonObject, noteDatas: Contents<NoteData>, tempo: ITempo): NoteRegion {
    return new NoteRegion({
      ...readRegion(noteFields, json),
      noteData: findContent(noteDatas, json.data_id),
      tempo,
    })
  }

  get data(): NoteData {
    return this.noteData
  }

  get dataLength(): number {
    return Math.max(this.dataEndBeat - this.dataStartBeat, minLength)
  }

  /** A drummer made the notes: the region is never split, and doesn't begin before them. */
  get isDrummerRegion(): boolean {
    return this.regionMetadata.some(({ type }) => type === 'Drummer')
  }

  /** The region with its notes, which may be of an older form: today's pitches depend on what kind of track plays them. */
  fill({ blob, serverId }: Pick<NoteData, 'blob' | 'serverId'>, type: TrackType): this {
    const fitting = blob instanceof NoteBlob ? blob.shiftForTrackType(type) : blob
    return this.set({ noteData: this.noteData.copy({ blob: fitting, serverId }) })
  }

  setData(data: RegionData): this {
    if (!(data instanceof NoteData)) throw new TypeError('Not note data')
    if (data.id === this.noteData.id) return this.set({ noteData: renewContent(this.noteData, data) })
    return this.modify({ noteData: data.after(this.noteData) })
  }

  constrain(): this {
    const length = Math.max(this.length, minLength)
    const window = this.dataEndBeat - this.dataStartBeat
    const covered = clamp(window, minLength, length)
    const dataEndBeat = covered === window ? this.dataEndBeat : this.dataStartBeat + covered
    const isWithin = length === this.length && dataEndBeat === this.dataEndBeat
    return (isWithin ? this : this.copy({ length, dataEndBeat })).constrainFades()
  }

  trimStart(delta: number): this {
    const clamped = this.clampTrimStart(delta)
    return this.modify({
      dataStartBeat: this.dataStartBeat + clamped,
      length: this.length - clamped,
      startBeat: this.startBeat + clamped,
    })
  }

  clampTrimStart(delta: number, guardTrackStart = true, leastLength = minLength): number {
    const shortest = Math.min(delta, this.dataLength - leastLength)
    const clamped = guardTrackStart ? Math.max(shortest, this.tempo.startBeat - this.startBeat) : shortest
    return this.isDrummerRegion && clamped < 0 ? Math.max(clamped, 0 - this.dataStartBeat) : clamped
  }

  trimEnd(delta: number): this {
    const clamped = this.clampTrimEnd(delta)
    const dataEndBeat = this.dataEndBeat + clamped
    return this.modify(this.hasLoop ? { dataEndBeat } : { dataEndBeat, length: this.length + clamped })
  }

  /** There is no upper limit: notes can be written into the new beats. */
  clampTrimEnd(delta: number, leastLength = minLength): number {
    return Math.max(delta, leastLength - this.dataLength)
  }

  /** Shortens a looped region by so many beats, or lengthens it; the window stays. */
  trimLoop(beats: number): this {
    return this.modify({ length: this.length - beats })
  }

  stretch(delta: number, newDataId: string): this {
    if (delta === 0) return this
    const length = Math.max(this.length + delta, minLength)
    const ratio = length / Math.max(this.length, minLength)
    return this.modify({
      noteData: this.noteData.stretch(ratio, newDataId),
      length,
      dataEndBeat: this.dataEndBeat * ratio,
    })
  }

  override canSplit(beat: number): boolean {
    return super.canSplit(beat) && !this.isDrummerRegion
  }

  /** The piece before the beat, the rest of the pass that the beat cuts, and the passes after it. */
  split(createId: () => string, beat: number): this[] {
    if (!this.canSplit(beat)) this.refuseSplit(beat)
    const { length, dataLength, dataStartBeat, dataEndBeat } = this
    const offset = beat - this.startBeat
    const passEnd = Math.ceil(offset / dataLength - 1e-9) * dataLength
    const restOfPass = Math.min(passEnd, length) - offset
    const loopsOn = passEnd < length - minLength

    const pieces = [this.copy({ id: createId(), fadeOutBeats: 0 }).trimLoop(length - offset)]
    if (restOfPass >= minLength) {
      const right = this.copy({
        id: createId(),
        startBeat: beat,
        dataStartBeat: dataEndBeat - (passEnd - offset),
        fadeInBeats: 0,
        fadeOutBeats: loopsOn ? 0 : this.fadeOutBeats,
      })
      pieces.push(right.withOwnNotes(createId).copy({ length: restOfPass }).constrain())
    }
    if (loopsOn) {
      const rest = {
        startBeat: this.startBeat + passEnd,
        length: length - passEnd,
        fadeInBeats: 0,
        dataEndBeat: Math.min(dataEndBeat, dataStartBeat + length - passEnd),
      }
      pieces.push(this.copy({ id: createId(), ...rest }).constrain())
    }
    return pieces
  }

  /**
   * New content with the notes of the window alone, unless the window shows the first notes anyway.
   * Notes that are not here cannot be copied: then only the window tells the pieces apart.
   */
  private withOwnNotes(createId: () => string): this {
    const { noteData, dataStartBeat, dataEndBeat } = this
    if (!noteData.isLoaded || noteData.isLoading || dataStartBeat <= (noteData.startBeat ?? 0)) return this
    return this.copy({
      noteData: NoteData.create(createId(), undefined, noteData.clipNotes(dataStartBeat, dataEndBeat)),
      dataStartBeat: 0,
      dataEndBeat: dataEndBeat - dataStartBeat,
    })
  }

  toJson(): JsonObject {
    return {
      v: 1,
      id: this.id,
      data_id: this.noteData.id,
      ...writeFields(storedFields, this),
      ...storedMetadata.toMembers(this.regionMetadata),
    }
  }
}
