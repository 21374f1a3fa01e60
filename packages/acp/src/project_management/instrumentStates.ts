import type { Engine } from '@quavella/qproject/instruments/Engine'
import type { InstrumentData } from '@quavella/qproject/instruments/InstrumentData'
import type { InstrumentProfile } from '@quavella/qproject/instruments/InstrumentProfile'
import { SoftwareInstrumentState } from '@quavella/qproject/instruments/SoftwareInstrumentState'
import type { SortedMap } from '@quavella/qutils/SortedMap'
import type { SoftwareInstrumentDefinition } from '../instrument_registry/SoftwareInstrumentDefinition.ts'

/** The data for another engine; none when that engine uses another kind of data. */
export const switchEngine = (engine: Engine, instrumentData: InstrumentData): InstrumentData | undefined =>
  engine.isSampled === instrumentData.engine.isSampled ? instrumentData.copy({ engine }) : undefined

/** An instrument with the values given by parameter name; for all others the definition's defaults hold. */
export const getSoftwareInstrumentState = (
  profile: InstrumentProfile,
  { defaultParams }: SoftwareInstrumentDefinition,
  siParams: SortedMap<number>,
  instrumentData: InstrumentData | undefined,
): SoftwareInstrumentState =>
  new SoftwareInstrumentState({
    profile,
    paramStates: defaultParams.mapValues((state) =>
      state.copy({ value: siParams.get(state.name) ?? state.value }),
    ),
    instrumentData,
  })
