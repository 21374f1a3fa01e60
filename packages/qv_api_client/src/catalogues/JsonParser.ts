import { decodeWithExtraLogs, type Json } from '@quavella/qutils/json'
import { type LoopRecord, readLoopRecord } from './LoopRecord.ts'
import { type PresetsAndInstrumentsRecord, readPresetsAndInstruments } from './PresetsAndInstruments1.ts'

/** What the text of a catalogue can be read as: lists of plain data, since they may come from another thread. */
export interface Catalogues {
  readonly loops: { readonly loops: readonly LoopRecord[] }
  readonly presetsAndInstruments: PresetsAndInstrumentsRecord
}

const readers: { [Name in keyof Catalogues]: (json: Json) => Catalogues[Name] } = {
  loops: (json) => {
    if (!Array.isArray(json)) throw new TypeError('Not a list of loops')
    // Whoever keeps them by id has them in order at once.
    return { loops: json.map(readLoopRecord).sort((a, b) => (a.id < b.id ? -1 : 1)) }
  },
  presetsAndInstruments: readPresetsAndInstruments,
}

/** Reads large documents; converters are named, since functions do not pass between threads. */
export interface JsonParser {
  /** Takes the bytes away from the caller. */
  parse<Name extends keyof Catalogues>(
    json: Uint8Array<ArrayBuffer>,
    converter: Name,
  ): Promise<Catalogues[Name]>
}

export const decodeAndParseJson = <Name extends keyof Catalogues>(
  json: Uint8Array,
  converter: Name,
): Catalogues[Name] => readers[converter](decodeWithExtraLogs(new TextDecoder().decode(json)))

/**
 * Works on the calling thread.
 * @public For places without workers, such as Node.
 */
export class DefaultJsonParser implements JsonParser {
  async parse<Name extends keyof Catalogues>(json: Uint8Array, converter: Name): Promise<Catalogues[Name]> {
    return decodeAndParseJson(json, converter)
  }
}
