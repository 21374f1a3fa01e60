import { type Codec, flag, number, or, text, type Values } from '@quavella/qutils/codecs'
import type { Json, JsonObject } from '@quavella/qutils/json'

/** As a codec it gives the value's form in journals. */
interface Field<Value> extends Codec<Value> {
  readonly storedName: string
  /** The value's form in songs. */
  readonly stored: Codec<Value>
  /** Regions that differ in it sound different. */
  readonly isHeard: boolean
}

export type FieldTable = Readonly<Record<string, Field<unknown>>>

/**
 * A stored region that lacks the field has `otherwise`; with none given, such a region is refused. So is a journal
 * entry: the codec of a field that comes later must take its absence, such as `or(flag, false)`.
 */
const field = <Value>(
  storedName: string,
  codec: Codec<Value>,
  { otherwise, isHeard = false }: { readonly otherwise?: Value; readonly isHeard?: boolean },
): Field<Value> => ({
  ...codec,
  storedName,
  stored: otherwise === undefined ? codec : or(codec, otherwise),
  isHeard,
})

const place = {
  startBeat: field('start_beat', number, { isHeard: true }),
  length: field('length', number, { isHeard: true }),
}

const plain = {
  fadeInBeats: field('fade_in_beats', number, { otherwise: 0, isHeard: true }),
  fadeOutBeats: field('fade_out_beats', number, { otherwise: 0, isHeard: true }),
  name: field('name', text, { otherwise: '' }),
  muted: field('muted', flag, { otherwise: false, isHeard: true }),
}

/** What regions of every kind have, in the order of journals; lengths and fades are in beats. */
export const regionFields = { ...place, ...plain }

export const mediaFields = {
  /** The window of the data that one pass plays, in seconds of the data. */
  dataStart: field('data_start', number, { isHeard: true }),
  dataEnd: field('data_end', number, { isHeard: true }),
  ...regionFields,
}

export const noteFields = {
  /** The window of the notes that one pass plays, in beats of the note data; it may begin before them. */
  dataStartBeat: field('data_start_beat', number, { isHeard: true }),
  dataEndBeat: field('data_end_beat', number, { isHeard: true }),
  ...regionFields,
}

export function readFields<Table extends FieldTable>(fields: Table, json: JsonObject): Values<Table> {
  const values: Record<string, unknown> = {}
  for (const name in fields) {
    const { storedName, stored } = fields[name] as Field<unknown>
    values[name] = stored.read(json[storedName])
  }
  return values as Values<Table>
}

export function writeFields<Table extends FieldTable>(fields: Table, values: Values<Table>): JsonObject {
  const json: Record<string, Json> = {}
  for (const name in fields) {
    const { storedName, stored } = fields[name] as Field<unknown>
    json[storedName] = stored.write(values[name])
  }
  return json
}

/** What a new region has unless something else is wanted. */
export const plainRegion = { ...readFields(plain, {}), regionMetadata: [] }
export const plainAudioRegion = { ...plainRegion, transcript: undefined }
