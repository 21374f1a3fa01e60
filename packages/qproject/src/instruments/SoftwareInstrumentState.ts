/*
 * Ties a track's instrument profile to the states of its parameters and to whatever instrument
 * data has arrived.
 */
import { ParamInfo } from '@quavella/qparam/ParamInfo'
import type { ParamPath } from '@quavella/qparam/ParamPath'
import type { ParamState } from '@quavella/qparam/ParamState'
import { valueData } from '@quavella/qutils/data'
import type { SortedMap } from '@quavella/qutils/SortedMap'
import type { InstrumentData } from './InstrumentData.ts'
import type { InstrumentProfile } from './InstrumentProfile.ts'

/** The software instrument of one track. */
export class SoftwareInstrumentState extends valueData<{
  profile: InstrumentProfile
  /** By path key. */
  paramStates: SortedMap<ParamState>
  instrumentData?: InstrumentData | undefined
}>() {
  /**
   * Finds the state by the path's key and labels it for display, so that a state named "cutoff"
   * reads "instrument cutoff"; an unknown path gives undefined.
   */
  lookupParamInfo(path: ParamPath): ParamInfo | undefined {
    const state = this.paramStates.get(path.key)
    return state && new ParamInfo({ state, label: `instrument ${state.name}` })
  }
}
