import { type Controller, Slice } from '@quavella/freedux/Slice'
import type { StorageApi } from '../storage/StorageApi.ts'
import type { StorageManagerFactory } from '../storage/StorageManager.ts'
import { ResourceLoaderService } from './ResourceLoaderService.ts'
import { projectResourcesInvariant, ResourcesState, resourceInterpreter } from './ResourcesState.ts'

/** What is known of the open project's content, and the way by which all of it comes and goes. */
export class ResourceSlice extends Slice {
  readonly loader: ResourceLoaderService
  override readonly subStates = [ResourcesState.empty]
  override readonly interpreters = [resourceInterpreter]
  override readonly invariants = [projectResourcesInvariant]
  override readonly services
  override readonly controllers

  /** The storage holds small texts that outlive the app. */
  constructor(factory: StorageManagerFactory, storage: StorageApi<string>) {
    super()
    this.loader = new ResourceLoaderService(factory, storage)
    this.services = [this.loader]
    this.controllers = [new ResourceController(this.loader)]
  }
}

/** What the screens have to know of content on its way. */
export class ResourceController implements Controller {
  private readonly loader: ResourceLoaderService

  constructor(loader: ResourceLoaderService) {
    this.loader = loader
  }

  async init(): Promise<void> {}

  async dispose(): Promise<void> {}

  /** Whether something that the user made would be lost with the app: it is neither on the service nor on the device. */
  get isAnythingAtRisk(): boolean {
    return this.loader.isAnythingAtRisk
  }

  /** Whether something of the project is on its way to the service. */
  isSending(projectId: string): boolean {
    return this.loader.isSending(projectId)
  }
}
