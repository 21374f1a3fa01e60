import { type Command, empty, program, traverseCommand } from '@quavella/freedux/Command'
import { AttemptCommand, GetState } from '@quavella/freedux/meta_commands'
import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import type { PersistLevel } from '@quavella/freedux/StoreHistoryManager'
import { Logger } from '@quavella/qlogger/Logger'
import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import type { Project } from '@quavella/qproject/project/Project'
import { TaskAbortedException } from '@quavella/qutils/OrchestratorTask'
import { ignored } from '@quavella/qutils/promises'
import { TaskOrchestrator } from '@quavella/qutils/TaskOrchestrator'
import { GetProject } from '../project_management/commands/projectCommands.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import { Journey, Journeys } from './Journeys.ts'
import type { DownloadKind, ResourceKind, UploadKind } from './ResourceKind.ts'
import { ResourcesState, SetResource, UpdateUploadProgress } from './ResourcesState.ts'
import type { StorageManager, StorageManagerFactory } from './StorageManager.ts'

const logger = new Logger('ResourceLoaderService', { scope: 'ACP' })

/** The outcomes of so many milliseconds become one change of the project. */
const gathering = 50

/** What a journey has led to. */
interface Outcome {
  readonly end: () => void
  readonly command: Command<unknown>
  readonly level: PersistLevel
}

/** Brings the resources that the open project lacks, and takes to the service those that it lacks. */
export class ResourceLoaderService implements Service {
  private readonly factory: StorageManagerFactory
  private store!: BaseStore
  private readonly loading = new Journeys()
  private readonly sending = new Journeys()
  /** What is on the device need not wait for the network. */
  private readonly reads = new TaskOrchestrator(16)
  /** Few, since browsers have six connections: what is suddenly wanted first would wait behind all the others. */
  private readonly downloads = new TaskOrchestrator(16)
  private readonly uploads = new TaskOrchestrator(64)
  private outcomes: Outcome[] = []
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(factory: StorageManagerFactory) {
    this.factory = factory
  }

  async init(store: BaseStore): Promise<void> {
    this.store = store
  }

  async dispose(): Promise<void> {
    clearTimeout(this.timer)
    await Promise.all([this.reads, this.downloads, this.uploads].map((tasks) => tasks.stop()))
  }

  get project(): Project {
    return this.store.rootStateStream.value.get(ProjectState).project
  }

  getStorage(projectId: string): StorageManager {
    return this.factory.getProjectStorageManager(projectId)
  }

  /** These are all resources of the kind that the open project lacks, the most urgent first. */
  setPendingDownloads<Resource extends LoadableResource>(
    kind: DownloadKind<Resource>,
    projectId: string,
    resources: readonly Resource[],
  ): void {
    const wanted = resources.map((resource) =>
      this.prepare(kind, projectId, resource, kind.isPrioritized?.(resource)),
    )
    this.loading.abortOthers(wanted, (journey) => journey.kind === kind)
    for (const journey of this.loading.add(wanted)) void this.load(kind, journey)
  }

  /** These are all resources of the kind that the project has and the service lacks. */
  setPendingUploads<Resource extends LoadableResource>(
    kind: UploadKind<Resource>,
    projectId: string,
    resources: readonly Resource[],
  ): void {
    const wanted = resources.map((resource) => this.prepare(kind, projectId, resource))
    // What was made in another project still goes to the service.
    const isGone = ({ kind: other, transfer }: Journey<LoadableResource>) =>
      other === kind && transfer.projectId === projectId
    this.sending.abortOthers(wanted, isGone)
    const added = this.sending.add(wanted)
    if (added.length === 0) return
    for (const journey of added) void this.send(kind, journey)
    // An undo may take it out of the project, and a redo bring it back.
    const remember = traverseCommand(added, ({ transfer }) => rememberUnsent(transfer.resource))
    void this.store.perform(inProject(projectId, remember))
  }

  private prepare<Resource extends LoadableResource>(
    kind: ResourceKind<Resource>,
    projectId: string,
    resource: Resource,
    isPrioritized = false,
  ): Journey<Resource> {
    const storage = this.getStorage(projectId)
    const onProgress = (ratio: number) =>
      void this.store.perform(new UpdateUploadProgress(resource.id, ratio))
    return new Journey(kind, { resource, projectId, storage, onProgress }, isPrioritized)
  }

  private async load<Resource extends LoadableResource>(
    kind: DownloadKind<Resource>,
    journey: Journey<Resource>,
  ): Promise<void> {
    const { resource } = journey.transfer
    const arrive = (outcome: Resource) =>
      this.arrive(this.loading, journey, kind, outcome, kind.loadedLevel ?? 'local')
    try {
      const known = this.findKnown(kind, resource)
      const isHere = known && !(kind.isMissing?.(known) ?? !known.isLoaded)
      const present = isHere ? known : await this.read(kind, journey)
      const download = () => kind.download(journey.transfer)
      arrive(present ?? (await journey.run(this.downloads, download, kind.downloadRetry)))
    } catch (error) {
      if (error instanceof TaskAbortedException) return this.loading.end(journey)
      logger.debug(`Download failed for ${resource.id}: ${error}`)
      arrive(kind.markFailed(resource))
    }
  }

  private async read<Resource extends LoadableResource>(
    kind: DownloadKind<Resource>,
    journey: Journey<Resource>,
  ): Promise<Resource | undefined> {
    try {
      return await journey.run(this.reads, async () => kind.readFromStorage?.(journey.transfer))
    } catch (error) {
      if (error instanceof TaskAbortedException) throw error
      const { id } = journey.transfer.resource
      logger.debug(`Storage cache read failed for ${id}, falling through to download: ${error}`)
      return undefined
    }
  }

  private async send<Resource extends LoadableResource>(
    kind: UploadKind<Resource>,
    journey: Journey<Resource>,
  ): Promise<void> {
    const { transfer } = journey
    try {
      const known = this.findKnown(kind, transfer.resource)
      const upload = () => kind.upload(transfer)
      const sent = isSent(known) ? known : await journey.run(this.uploads, upload, kind.uploadRetry)
      this.arrive(this.sending, journey, kind, sent, 'persist')
    } catch (error) {
      if (!(error instanceof TaskAbortedException)) {
        logger.warn(`Upload failed for ${transfer.resource.id}`, error)
      }
      this.sending.end(journey)
    }
  }

  private findKnown<Resource extends LoadableResource>(
    { type }: ResourceKind<Resource>,
    { id }: Resource,
  ): Resource | undefined {
    return this.store.rootStateStream.value.get(ResourcesState).getResource(type, id)
  }

  private arrive<Resource extends LoadableResource>(
    journeys: Journeys,
    journey: Journey<Resource>,
    kind: ResourceKind<Resource>,
    resource: Resource,
    level: PersistLevel,
  ): void {
    const put = empty.bind(() => kind.toCommand(resource))
    const settle = inProject(journey.transfer.projectId, put.andThen(new SetResource(resource)))
    // What can't be put into the project must not keep the others out of it.
    const command = new AttemptCommand(settle, (error) => {
      logger.error(`The project could not take in ${resource.id}`, error)
      return empty
    })
    this.outcomes.push({ end: () => journeys.end(journey), command, level })
    this.timer ??= setTimeout(() => this.apply(), gathering)
  }

  private async apply(): Promise<void> {
    const outcomes = this.outcomes
    this.outcomes = []
    for (const run of splitByLevel(outcomes)) {
      const [{ level }] = run
      await ignored(
        this.store.perform(
          traverseCommand(run, ({ command }) => command),
          level,
        ),
      )
      for (const { end } of run) end()
    }
    this.timer = this.outcomes.length > 0 ? setTimeout(() => this.apply(), gathering) : undefined
  }
}

const isSent = <Resource extends LoadableResource>(known: Resource | undefined): known is Resource =>
  known?.isLoaded === true && !known.isDirty

/** Does nothing once another project is open. */
const inProject = (projectId: string, command: Command<unknown>): Command<void> =>
  program(function* () {
    const { id } = yield* new GetProject()
    if (id === projectId) yield* command
  })

const rememberUnsent = (resource: LoadableResource): Command<void> =>
  program(function* () {
    const { resources } = yield* new GetState(ResourcesState)
    if (!isSent(resources.get(resource.id))) yield* new SetResource(resource)
  })

/** The outcomes in their order, in runs of one level. */
function splitByLevel(outcomes: readonly Outcome[]) {
  const runs: [Outcome, ...Outcome[]][] = []
  for (const outcome of outcomes) {
    const last = runs.at(-1)
    if (last?.[0].level === outcome.level) last.push(outcome)
    else runs.push([outcome])
  }
  return runs
}
