import { traverseCommand } from '@quavella/freedux/Command'
import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import type { PersistLevel } from '@quavella/freedux/StoreHistoryManager'
import { Logger } from '@quavella/qlogger/Logger'
import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import type { Project } from '@quavella/qproject/project/Project'
import { breathe } from '@quavella/qutils/breathe'
import { partition } from '@quavella/qutils/iterables'
import { TaskAbortedException } from '@quavella/qutils/OrchestratorTask'
import { pause } from '@quavella/qutils/pause'
import { TaskOrchestrator } from '@quavella/qutils/TaskOrchestrator'
import { distinctUntilChanged, EMPTY, map, type Observable, Subject, type Subscription } from 'rxjs'
import { ProjectState } from '../project_management/ProjectState.ts'
import type { StorageApi } from '../storage/StorageApi.ts'
import type { StorageManager, StorageManagerFactory } from '../storage/StorageManager.ts'
import { judgeRefusal } from '../sync/judgeRefusal.ts'
import type { Membership } from '../sync/Membership.ts'
import type { ConnectionState } from '../sync/RealtimeProvider.ts'
import { UserState } from '../user/UserState.ts'
import { Arrivals, inProject } from './Arrivals.ts'
import { Journey, Journeys } from './Journeys.ts'
import type { DownloadKind, ResourceKind, Transfer, UploadKind } from './ResourceKind.ts'
import { ResourcesState, SetResource, UpdateUploadProgress } from './ResourcesState.ts'
import { UnsentKeeper } from './UnsentKeeper.ts'

const logger = new Logger('ResourceLoaderService', { scope: 'ACP' })

/** Brings the resources that the open project lacks, and takes to the service those that it lacks. */
export class ResourceLoaderService implements Service {
  private readonly factory: StorageManagerFactory
  private readonly connectionStates: Observable<ConnectionState>
  private readonly membership: Membership | undefined
  private store!: BaseStore
  private arrivals!: Arrivals
  private subscriptions: readonly Subscription[] = []
  private readonly loading = new Journeys()
  private readonly sending = new Journeys()
  private readonly unsent: UnsentKeeper
  /** What is on the device need not wait for the network. */
  private readonly reads = new TaskOrchestrator(16)
  /** By kind, so that notes need not wait for recordings. */
  private readonly downloads = new Map<object, TaskOrchestrator>()
  private readonly uploads = new TaskOrchestrator(64)
  /** Says that what seemed lost may be found now: the connection is back, or somebody misses it. */
  readonly secondLooks = new Subject<'connected' | 'missed'>()

  /** The storage is the device's preferences. */
  constructor(
    factory: StorageManagerFactory,
    storage: StorageApi<string>,
    connectionStates: Observable<ConnectionState> = EMPTY,
    membership?: Membership,
  ) {
    this.factory = factory
    this.connectionStates = connectionStates
    this.membership = membership
    this.unsent = new UnsentKeeper(storage, {
      prepare: (...content) => this.prepare(...content),
      send: (kind, journey) => {
        if (this.sending.add([journey]).length > 0) void this.send(kind, journey)
      },
      stop: () => this.sending.abort(() => true),
    })
  }

  async init(store: BaseStore): Promise<void> {
    this.store = store
    this.arrivals = new Arrivals(store)
    await this.unsent.init(store)
    const projectIds = store.stateStream(ProjectState).pipe(
      map(({ project }) => project.id),
      distinctUntilChanged(),
    )
    this.subscriptions = [
      projectIds.subscribe((id) => this.factory.projectFiles?.open(id)),
      this.connectionStates.subscribe((state) => {
        if (state === 'connected') this.secondLooks.next(state)
      }),
    ]
  }

  async dispose(): Promise<void> {
    for (const subscription of this.subscriptions) subscription.unsubscribe()
    await this.unsent.dispose()
    this.arrivals.dispose()
    for (const journeys of [this.loading, this.sending]) journeys.abort(() => true)
    await Promise.all([this.reads, ...this.downloads.values(), this.uploads].map((tasks) => tasks.stop()))
  }

  get isAnythingAtRisk(): boolean {
    return this.sending.areAnyAtRisk
  }

  isSending(projectId: string): boolean {
    return this.sending.isAnyOf(projectId)
  }

  isLoading(projectId: string, id: string): boolean {
    return this.loading.isUnderWay(projectId, id)
  }

  /** Frees the device of the audio of all other projects, but for what somebody's app has still to send. */
  async keepFilesOf(projectIds: readonly string[]): Promise<void> {
    const unsent = await this.unsent.findProjects()
    await this.factory.projectFiles?.keepOnly(new Set([...projectIds, ...unsent]))
  }

  get project(): Project {
    return this.store.get(ProjectState).project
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
    const wanted = resources.map((resource) => this.prepare(kind, projectId, resource))
    const keys = new Set(wanted.map(({ key }) => key))
    this.loading.abort((journey) => journey.kind === kind && !keys.has(journey.key))
    void this.loadAll(kind, this.loading.add(wanted), this.getStorage(projectId))
  }

  /** These are all resources of the kind that the project has and the service lacks. */
  setPendingUploads<Resource extends LoadableResource>(
    kind: UploadKind<Resource>,
    projectId: string,
    resources: readonly Resource[],
  ): void {
    const wanted = resources.map((resource) => this.prepare(kind, projectId, resource))
    this.abandonUploads(kind, projectId, new Set(wanted.map(({ key }) => key)))
    const [known, unknown] = partition(this.sending.add(wanted), ({ transfer }) =>
      isSent(this.findKnown(kind, transfer.resource)),
    )
    for (const journey of known) void this.share(kind, journey)
    if (unknown.length === 0) return
    for (const journey of unknown) void this.unsent.keep(kind, journey).then(() => this.send(kind, journey))
    // An undo may take them out of the project, and a redo bring them back.
    const remember = traverseCommand(unknown, ({ transfer }) => new SetResource(transfer.resource))
    void this.store.perform(inProject(projectId, remember))
  }

  /** From now on, what other runs of the app could not send goes on whenever its user signs in. */
  resumeUploads<Resource extends LoadableResource>(kind: UploadKind<Resource>): void {
    this.unsent.resume(kind)
  }

  /** Ends those of what has gone out of the open project. */
  private abandonUploads(
    kind: UploadKind<LoadableResource>,
    projectId: string,
    keys: ReadonlySet<string>,
  ): void {
    // What this project is only just loading still goes to the service, and so does what was made in another.
    if (kind.isPartOfHistory || this.project.version < 1) return
    const gone = this.sending.abort(
      (journey) =>
        journey.kind === kind &&
        journey.transfer.projectId === projectId &&
        !keys.has(journey.key) &&
        !this.loading.has(journey) &&
        !this.unsent.mayOthersKnow(journey.transfer.resource.id),
    )
    for (const journey of gone) this.unsent.forget(kind, journey)
  }

  private prepare<Resource extends LoadableResource>(
    kind: ResourceKind<Resource>,
    projectId: string,
    resource: Resource,
  ): Journey<Resource> {
    const storage = this.getStorage(projectId)
    const onProgress = (ratio: number) =>
      void this.store.perform(new UpdateUploadProgress({ id: resource.id, progress: ratio }))
    return new Journey(kind, { resource, projectId, storage, onProgress })
  }

  /** What lies on the device goes in without a journey of its own, which takes far longer than to find it. */
  private async loadAll<Resource extends LoadableResource>(
    kind: DownloadKind<Resource>,
    journeys: readonly Journey<Resource>[],
    storage: StorageManager,
  ): Promise<void> {
    const resources = journeys.map(({ transfer }) => transfer.resource)
    const found = await kind.findInStorage?.(resources, storage).catch((error) => {
      logger.debug(`Storage look failed, falling through to single reads: ${error}`)
      return undefined
    })
    for (const [index, journey] of journeys.entries()) {
      // A song wants dozens at once. To begin with all of them in one go would hold up the page.
      await breathe()
      if (journey.transfer.signal.aborted) continue
      const present = found?.[index]
      if (present) this.arrive(kind, journey, present, kind.loadedLevel)
      else void this.load(kind, journey)
    }
  }

  private arrive<Resource extends LoadableResource>(
    kind: DownloadKind<Resource>,
    journey: Journey<Resource>,
    outcome: Resource,
    level: PersistLevel = 'local',
  ): void {
    const onSettled = () => this.loading.end(journey)
    this.arrivals.add(kind, journey.transfer.projectId, outcome, { level, onSettled })
  }

  private async load<Resource extends LoadableResource>(
    kind: DownloadKind<Resource>,
    journey: Journey<Resource>,
  ): Promise<void> {
    const { transfer } = journey
    const { resource } = transfer
    try {
      const known = this.findKnown(kind, resource)
      const isHere = known && !(kind.isMissing?.(known) ?? !known.isLoaded)
      const present = isHere ? known : await this.read(kind, journey)
      const download = async () => {
        await breathe()
        // Another window may have been writing it just now.
        return kind.download(transfer).catch(async (error) => {
          const kept = await this.unsent.read(kind, transfer).catch(() => undefined)
          if (kept) return kept
          throw error
        })
      }
      const loaded = present ?? (await journey.run(this.laneOf(kind), download, kind.downloadRetry))
      this.arrive(kind, journey, loaded, kind.loadedLevel)
    } catch (error) {
      if (error instanceof TaskAbortedException) return this.loading.end(journey)
      logger.warn(`Download failed for ${resource.id}`, error)
      // Others may have better luck.
      this.arrive(kind, journey, kind.markFailed(resource))
    }
  }

  /** Browsers have six connections for everything: what is suddenly wanted first must not wait behind many. */
  private laneOf<Resource extends LoadableResource>(kind: DownloadKind<Resource>): TaskOrchestrator {
    const lane = this.downloads.get(kind) ?? new TaskOrchestrator(kind.downloadsAtOnce ?? 12)
    this.downloads.set(kind, lane)
    return lane
  }

  private async read<Resource extends LoadableResource>(
    kind: DownloadKind<Resource>,
    journey: Journey<Resource>,
  ): Promise<Resource | undefined> {
    const { transfer } = journey
    try {
      return await journey.run(this.reads, () => this.unsent.read(kind, transfer))
    } catch (error) {
      if (error instanceof TaskAbortedException) throw error
      logger.debug(
        `Storage cache read failed for ${transfer.resource.id}, falling through to download: ${error}`,
      )
      return undefined
    }
  }

  private async send<Resource extends LoadableResource>(
    kind: UploadKind<Resource>,
    journey: Journey<Resource>,
  ): Promise<void> {
    const { transfer } = journey
    const onSettled = () => this.sending.end(journey)
    try {
      const sent = await journey.run(this.uploads, () => this.upload(kind, transfer), kind.uploadRetry)
      this.unsent.forget(kind, journey)
      if (sent) this.arrivals.add(kind, transfer.projectId, sent, { level: 'persist', onSettled })
      else onSettled()
    } catch (error) {
      if (!(error instanceof TaskAbortedException)) {
        logger.warn(`Upload failed for ${transfer.resource.id}`, error)
      }
      onSettled()
    }
  }

  /** Gives nothing when the project is gone for its user: the service will never take what was made for it. */
  private async upload<Resource extends LoadableResource>(
    kind: UploadKind<Resource>,
    transfer: Transfer<Resource>,
  ): Promise<Resource | undefined> {
    const { projectId, resource } = transfer
    try {
      return await kind.upload(transfer)
    } catch (error) {
      const userId = this.store.get(UserState).user?.id
      const verdict = (await this.membership?.judge(error, projectId, userId)) ?? judgeRefusal(error)
      if (verdict !== 'gone') throw error
      logger.warn(`Project ${projectId} is gone, and with it ${resource.id}`, error)
      return undefined
    }
  }

  /** The service has it, but the project doesn't say so. Somebody else is likely to tell everybody in a moment. */
  private async share<Resource extends LoadableResource>(
    kind: UploadKind<Resource>,
    journey: Journey<Resource>,
  ): Promise<void> {
    const { resource, projectId, signal } = journey.transfer
    await pause(1000 + 2000 * Math.random(), signal)
    const known = this.findKnown(kind, resource)
    const onSettled = () => this.sending.end(journey)
    if (signal.aborted || !known) onSettled()
    else this.arrivals.add(kind, projectId, known, { level: 'persist', onSettled })
  }

  private findKnown<Resource extends LoadableResource>(
    { type }: ResourceKind<Resource>,
    { id }: Resource,
  ): Resource | undefined {
    return this.store.get(ResourcesState).getResource(type, id)
  }
}

const isSent = (known: LoadableResource | undefined): boolean => known?.isLoaded === true && !known.isDirty
