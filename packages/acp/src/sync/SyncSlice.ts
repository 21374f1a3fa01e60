/*
 * Ties the store to the services that upload, load and listen. After a command, the side effect
 * handler hands the states before and after it to the controller, which passes on what changed:
 * the user, the open project, a repeated request for it, and new unacknowledged entries. In the
 * other direction, the services report through callbacks that either perform commands on the store
 * or pass entries and gaps to the project sync. All this begins with `init`, which builds the
 * services; before it, the controller's methods have no effect.
 */
import { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import type { Marshaller } from '@quavella/freedux/Marshaller'
import type { RootState } from '@quavella/freedux/RootState'
import { SideEffectHandler } from '@quavella/freedux/SideEffectHandler'
import { type Controller, Slice } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { JournalEntrySerializer } from '@quavella/qv_api_client/journals/JournalEntrySerializer'
import { LiveCollaborationApi } from '@quavella/qv_api_client/projects/LiveCollaborationApi'
import { HistoryState } from '../history/HistoryState.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import type { StorageApi } from '../storage/StorageApi.ts'
import { UserState } from '../user/UserState.ts'
import { failToSave } from './failToSave.ts'
import { JournalUploader } from './JournalUploader.ts'
import { KeptEntries } from './KeptEntries.ts'
import type { Membership } from './Membership.ts'
import { ProjectJournal } from './ProjectJournal.ts'
import { ProjectSyncService } from './ProjectSyncService.ts'
import type { RealtimeProvider } from './RealtimeProvider.ts'
import { RealtimeService } from './RealtimeService.ts'
import {
  EndSaveFailure,
  SetCutOff,
  SetPresentUserIds,
  SyncState,
  syncInterpreter,
  syncInvariant,
} from './SyncState.ts'

interface Options {
  readonly client: HttpClient
  readonly membership: Membership
  readonly provider: RealtimeProvider
  readonly storage: StorageApi<string>
  /** The journal forms of all commands that may stand in a project's journal. */
  readonly marshallers: readonly Marshaller[]
}

/** Loads the open project, sends the user's edits to the service and takes in those of others. */
export class SyncSlice extends Slice {
  readonly sync: SyncController
  override readonly subStates = [SyncState.empty]
  override readonly interpreters = [syncInterpreter]
  override readonly invariants = [syncInvariant]
  override readonly controllers: readonly Controller[]
  /**
   * The arrow looks up `this.sync` only when a command has run. Field initialisers run before the
   * constructor body sets it, so `this.sync.follow` could not be read here directly.
   */
  override readonly sideEffectHandlers = [
    new SideEffectHandler().afterCommand((_, after, before) => this.sync.follow(after, before)),
  ]

  constructor(options: Options) {
    super()
    this.sync = new SyncController(options)
    this.controllers = [this.sync]
  }
}

export class SyncController implements Controller {
  private readonly options: Options
  private running: ReturnType<typeof connect> | undefined

  constructor(options: Options) {
    this.options = options
  }

  async init(store: BaseStore): Promise<void> {
    this.running = connect(store, this.options)
  }

  /** Sends at once what waits, as when the page is hidden and may never come back. */
  hurry(): void {
    this.running?.uploader.hurry()
  }

  /** Whether edits would be lost with the app: the service does not have them, and the device could not keep them. */
  get isAnythingAtRisk(): boolean {
    return this.running?.uploader.isAnythingAtRisk ?? false
  }

  /** Shows the user to the others in the open project. Answers how to end that, as when they go back to their songs. */
  enter(): () => void {
    const setAtWork = (isAtWork: boolean) => void this.running?.realtime.setAtWork(isAtWork)
    setAtWork(true)
    return () => setAtWork(false)
  }

  /** Completes when the service has, or refuses, all that the user did to the project before. */
  async settle(projectId: string): Promise<void> {
    await this.running?.uploader.settle(projectId)
  }

  follow(after: RootState, before: RootState): void {
    if (!this.running) return
    const { uploader, projects, realtime } = this.running
    const [{ project }, { project: previous }] = [after.get(ProjectState), before.get(ProjectState)]
    uploader.setUser(after.get(UserState).user?.id)
    if (project.id !== previous.id) {
      projects.open(project.id)
      void realtime.join(project.id)
    } else if (isAskedForAgain(after, before)) projects.open(project.id)
    const [{ unacknowledged }, earlier] = [after.get(HistoryState), before.get(HistoryState)]
    if (unacknowledged === earlier.unacknowledged) return
    // Entries are compared as objects: when [a, b] becomes [b, c], only c goes to the uploader.
    // Those that have left the list are not reported.
    const known = new Set(earlier.unacknowledged)
    const added = unacknowledged.filter((entry) => !known.has(entry))
    uploader.add(project.id, added)
  }

  async dispose(): Promise<void> {
    this.running?.uploader.dispose()
    this.running?.projects.dispose()
    await this.running?.realtime.dispose()
  }
}

/**
 * `AskAgain` copies a waiting failure, so the object differs while both states are waiting. A
 * first failure has no waiting one before it and does not count. This relies on `explainWait`
 * setting no second failure over an existing one, which would look like a request and start the
 * load afresh.
 */
function isAskedForAgain(...roots: readonly [after: RootState, before: RootState]): boolean {
  const [failure, earlier] = roots.map((root) => root.get(SyncState).loadFailure)
  return failure !== earlier && failure?.isWaiting === true && earlier?.isWaiting === true
}

function connect(store: BaseStore, { client, provider, storage, marshallers, membership }: Options) {
  const serializer = new JournalEntrySerializer(new CombinedMarshaller(marshallers))
  const journal = new ProjectJournal(client, serializer)
  const realtime: RealtimeService = new RealtimeService({
    provider,
    serializer,
    api: new LiveCollaborationApi(client),
    getSenderName: () => store.get(UserState).user?.fullName ?? '',
    // `projects` is declared further down. That works because the realtime service reports entries
    // and gaps only once a project has been joined, and `follow` does that after `connect` has
    // returned.
    onEntries: (projectId, entries) => void projects.receive(projectId, entries),
    onGap: (projectId) => void projects.catchUp(projectId),
    onPresence: (userIds) => void store.perform(new SetPresentUserIds(userIds)),
    // Leaving a project reports true, so that no lost connection is shown while none is wanted.
    onConnection: (isConnected) => void store.perform(new SetCutOff(!isConnected)),
  })
  const uploader: JournalUploader = new JournalUploader({
    journalApi: journal.journalApi,
    serializer,
    kept: new KeptEntries(storage),
    presence: realtime,
    membership,
    // The user's own entries return by the same way as those of others, so both are put in order
    // by number together. `read` gives an unreadable one no ops but keeps its number, so it leaves
    // no gap.
    onNumbered: (projectId, entries) =>
      void projects.receive(
        projectId,
        entries.map((entry) => journal.read(entry)),
      ),
    onFailure: (failure, refused) => void store.perform(failToSave(failure, refused)),
    onRecovery: (projectId) => void store.perform(new EndSaveFailure(projectId)),
  })
  // A load waits for this before it asks for the highest number, which then takes in the edits
  // that the service accepted from this user.
  const projects = new ProjectSyncService(store, journal, membership, (projectId) =>
    uploader.settle(projectId),
  )
  return { uploader, projects, realtime }
}
