import { Slice } from '@quavella/freedux/Slice'
import { ResourceLoaderService } from './ResourceLoaderService.ts'
import { projectResourcesInvariant, ResourcesState, resourceInterpreter } from './ResourcesState.ts'
import type { StorageApi } from './StorageApi.ts'
import type { StorageManagerFactory } from './StorageManager.ts'

/** What is known of the open project's content, and the way by which all of it comes and goes. */
export class ResourceSlice extends Slice {
  readonly loader: ResourceLoaderService
  override readonly subStates = [ResourcesState.empty]
  override readonly interpreters = [resourceInterpreter]
  override readonly invariants = [projectResourcesInvariant]
  override readonly services

  /** The storage holds small texts that outlive the app. */
  constructor(factory: StorageManagerFactory, storage: StorageApi<string>) {
    super()
    this.loader = new ResourceLoaderService(factory, storage)
    this.services = [this.loader]
  }
}
