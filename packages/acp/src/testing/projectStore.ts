/*
 * Puts together a store for editing projects, with `CommittingHistory` as its history, and reads
 * the project back out of it. Slices of the caller come after the three fixed ones. The store
 * arrives as a promise, which has to be awaited before `projectOf` can read from it.
 */
import type { Slice } from '@quavella/freedux/Slice'
import { Store } from '@quavella/freedux/Store'
import type { Project } from '@quavella/qproject/project/Project'
import { FxRegistrySlice } from '../fx_registry/FxRegistrySlice.ts'
import { SoftwareInstrumentRegistrySlice } from '../instrument_registry/SoftwareInstrumentRegistrySlice.ts'
import { ProjectManagementSlice } from '../project_management/ProjectManagementSlice.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import { CommittingHistory } from './CommittingHistory.ts'

/** A store that edits projects and keeps no journal. */
export const createProjectStore = (...others: readonly Slice[]): Promise<Store> =>
  Store.fromSlices(
    [new ProjectManagementSlice(), new FxRegistrySlice(), new SoftwareInstrumentRegistrySlice(), ...others],
    {},
    () => new CommittingHistory(),
  )

/**
 * Looks the project up at each call; call it again after a command instead of holding on to an
 * earlier result.
 */
export const projectOf = (store: Store): Project => store.get(ProjectState).project
