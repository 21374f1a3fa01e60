import { valueData } from '@quavella/qutils/data'
import type { Engine } from './Engine.ts'
import type { KeyMapInstrumentData } from './KeyMapInstrumentData.ts'

/** What an engine needs to know of the instrument it plays, beside its parameters. */
export type InstrumentData = AnonymousInstrumentData | KeyMapInstrumentData

/** Data that only the engine understands. */
export class AnonymousInstrumentData extends valueData<{ engine: Engine; data?: string | undefined }>() {
  get marshalled(): string | undefined {
    return this.data
  }
}
