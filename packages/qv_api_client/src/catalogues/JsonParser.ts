import { decodeWithExtraLogs, type Json } from '@quavella/qutils/json'
import { type LoopRecord, readLoopRecord } from './LoopRecord.ts'
import { type PresetsAndInstrumentsRecord, readPresetsAndInstruments } from './PresetsAndInstruments1.ts'

/** What the text of a catalogue can be read as: plain data, since it may come from another thread. */
export interface Catalogues {
  readonly loops: readonly LoopRecord[]
  readonly presetsAndInstruments: PresetsAndInstrumentsRecord
}

const readers: { [Name in keyof Catalogues]: (json: Json) => Catalogues[Name] } = {
  loops: (json) => {
    if (!Array.isArray(json)) throw new TypeError('Not a list of loops')
    return json.map(readLoopRecord)
  },
  presetsAndInstruments: readPresetsAndInstruments,
}

/** Reads large documents; converters are named, since functions do not pass between threads. */
export interface JsonParser {
  parse<Name extends keyof Catalogues>(json: string, converter: Name): Promise<Catalogues[Name]>
}

export const decodeAndParseJson = <Name extends keyof Catalogues>(
  json: string,
  converter: Name,
): Catalogues[Name] => readers[converter](decodeWithExtraLogs(json))

/** Works on the calling thread. */
export class DefaultJsonParser implements JsonParser {
  async parse<Name extends keyof Catalogues>(json: string, converter: Name): Promise<Catalogues[Name]> {
    return decodeAndParseJson(json, converter)
  }
}
