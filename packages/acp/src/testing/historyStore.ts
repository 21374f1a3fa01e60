import { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import type { Slice } from '@quavella/freedux/Slice'
import { Store } from '@quavella/freedux/Store'
import { CoreSlice } from '../core/CoreSlice.ts'
import { FxRegistrySlice } from '../fx_registry/FxRegistrySlice.ts'
import { HistoryManager } from '../history/HistoryManager.ts'
import { HistorySlice } from '../history/HistorySlice.ts'
import { SoftwareInstrumentRegistrySlice } from '../instrument_registry/SoftwareInstrumentRegistrySlice.ts'
import { ProjectManagementSlice } from '../project_management/ProjectManagementSlice.ts'
import { UserSlice } from '../user/UserState.ts'

/**
 * A store that edits projects with undo and a journal, on its own or with further slices. It makes no pauses, which a
 * clock for tests could not end.
 */
export async function createHistoryStore(...further: readonly Slice[]) {
  const slices = [
    new ProjectManagementSlice(),
    new HistorySlice(),
    ...further,
    new CoreSlice(),
    new UserSlice(),
    new FxRegistrySlice(),
    new SoftwareInstrumentRegistrySlice(),
  ]
  const marshaller = new CombinedMarshaller(slices.flatMap(({ marshallers }) => marshallers))
  const store = await Store.fromSlices(
    slices,
    {},
    (interpreter) => new HistoryManager(interpreter, marshaller),
    async () => {},
  )
  return { store, marshaller }
}
