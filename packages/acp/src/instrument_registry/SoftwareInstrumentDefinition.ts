/*
 * Turns a table of parameter rows into a sorted map of parameter states at their default values,
 * and ties it to an engine and to a function that decides what new instrument data becomes.
 * toParams makes a factory from each row, and the factory's name goes into the state's path.
 * Lookups need the key of that path, not the bare row name.
 */
import { SoftwareInstrumentParamPath } from '@quavella/qparam/ParamPath'
import { ParamState } from '@quavella/qparam/ParamState'
import type { Engine } from '@quavella/qproject/instruments/Engine'
import type { InstrumentData } from '@quavella/qproject/instruments/InstrumentData'
import type { InstrumentProfile } from '@quavella/qproject/instruments/InstrumentProfile'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { type ParamRows, toParams } from '../fx_registry/paramRows.ts'

/** What a track's instrument data becomes when `incoming` arrives for it. */
export type UpdateInstrumentData = (
  existing: InstrumentData | undefined,
  incoming: InstrumentData,
  profile: InstrumentProfile,
) => InstrumentData | undefined

/** An instrument engine with the parameters that it has. Definitions of the same engine are equal. */
export class SoftwareInstrumentDefinition {
  readonly engine: Engine
  /** By path key. */
  readonly defaultParams: SortedMap<ParamState>
  readonly getUpdatedInstrumentData: UpdateInstrumentData

  /**
   * Without a third argument, incoming data replaces the existing data unchanged.
   */
  constructor(
    engine: Engine,
    params: ParamRows,
    getUpdatedInstrumentData: UpdateInstrumentData = (_, incoming) => incoming,
  ) {
    this.engine = engine
    this.defaultParams = SortedMap.by(
      toParams(params).map(
        (factory) =>
          new ParamState({
            path: new SoftwareInstrumentParamPath(factory.name),
            factory,
            value: factory.value,
          }),
      ),
      ({ path }) => path.key,
    )
    this.getUpdatedInstrumentData = getUpdatedInstrumentData
  }

  equals(other: unknown): boolean {
    // Engines are compared by identity; other parameters or another update function don't make two
    // definitions differ.
    return other instanceof SoftwareInstrumentDefinition && other.engine === this.engine
  }
}
