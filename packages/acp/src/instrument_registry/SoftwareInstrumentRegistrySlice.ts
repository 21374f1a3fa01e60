/*
 * Puts the instrument definitions into the store as this slice's only state.
 */
import { Slice } from '@quavella/freedux/Slice'
import { SoftwareInstrumentDefinitionsState } from './SoftwareInstrumentDefinitionsState.ts'

export class SoftwareInstrumentRegistrySlice extends Slice {
  override readonly subStates = [SoftwareInstrumentDefinitionsState.empty]
}
