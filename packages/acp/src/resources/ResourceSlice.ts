import { type Controller, Slice } from '@quavella/freedux/Slice'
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
  constructor(...needs: ConstructorParameters<typeof ResourceLoaderService>) {
    super()
    this.loader = new ResourceLoaderService(...needs)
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

  /** Looks once more for what seemed lost: somebody misses it. */
  lookAgain(): void {
    this.loader.secondLooks.next('missed')
  }

  /** These are all projects of the user: what the device has of others is of no use to anybody. */
  keepFilesOf(projectIds: readonly string[]): Promise<void> {
    return this.loader.keepFilesOf(projectIds)
  }

  /** Whether something of the project is on its way to the service. */
  isSending(projectId: string): boolean {
    return this.loader.isSending(projectId)
  }
}
