import type { Command } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { Logger } from '@quavella/qlogger/Logger'
import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import { distinctUntilChanged, map, type Subscription } from 'rxjs'
import { HistoryState } from '../history/HistoryState.ts'
import type { StorageApi } from '../storage/StorageApi.ts'
import { largestBatch } from '../sync/JournalUploader.ts'
import { UserState } from '../user/UserState.ts'
import type { Journey } from './Journeys.ts'
import type { ResourceKind, Transfer, UploadKind } from './ResourceKind.ts'
import { UnsentResources } from './UnsentResources.ts'

const logger = new Logger('UnsentKeeper', { scope: 'ACP' })

/** Takes to the service what the keeper has found. */
interface Sender {
  prepare<Resource extends LoadableResource>(
    kind: UploadKind<Resource>,
    projectId: string,
    resource: Resource,
  ): Journey<Resource>
  /** Does nothing when it is on its way already. */
  send<Resource extends LoadableResource>(kind: UploadKind<Resource>, journey: Journey<Resource>): void
  stop(): void
}

/** What a user has made is sent sooner or later, even when the app ends or somebody else signs in before. */
export class UnsentKeeper implements Service {
  private readonly storage: StorageApi<string>
  private readonly sender: Sender
  private readonly resumed: UploadKind<LoadableResource>[] = []
  private store!: BaseStore
  private subscription: Subscription | undefined
  /** Of who is signed in. */
  private unsent: UnsentResources | undefined

  constructor(storage: StorageApi<string>, sender: Sender) {
    this.storage = storage
    this.sender = sender
  }

  async init(store: BaseStore): Promise<void> {
    this.store = store
    const userIds = store.stateStream(UserState).pipe(
      map(({ user }) => user?.id),
      distinctUntilChanged(),
    )
    this.subscription = userIds.subscribe((userId) => this.changeUser(userId))
  }

  async dispose(): Promise<void> {
    this.subscription?.unsubscribe()
  }

  /** Whoever finds the kept form, perhaps another window, looks for the files: they are there before it. */
  async keep<Resource extends LoadableResource>(
    kind: UploadKind<Resource>,
    journey: Journey<Resource>,
  ): Promise<void> {
    const { unsent } = this
    const { transfer } = journey
    if (!unsent || !kind.keptForm) return
    journey.isAtRisk = true
    try {
      if (kind.writeToStorage) await kind.writeToStorage(transfer)
      if (!journey.isForgotten) await unsent.keep(kind.keptForm, transfer)
      journey.isAtRisk = false
    } catch (error) {
      // It is still sent while the app runs.
      logger.warn(`${transfer.resource.id} could not be kept on this device`, error)
    }
  }

  forget({ keptForm }: UploadKind<LoadableResource>, journey: Journey<LoadableResource>): void {
    journey.isForgotten = true
    journey.isAtRisk = false
    if (keptForm) void this.unsent?.forget(keptForm, journey.transfer)
  }

  findProjects(): Promise<readonly string[]> {
    return UnsentResources.findProjects(this.storage)
  }

  /** The copy on this device, sent or not. */
  async read<Resource extends LoadableResource>(
    kind: ResourceKind<Resource>,
    transfer: Transfer<Resource>,
  ): Promise<Resource | undefined> {
    const { projectId, resource } = transfer
    const kept = kind.keptForm && (await this.unsent?.find(kind.keptForm, projectId, resource.id))
    return complete(kind, transfer, kept)
  }

  /** Sends what other runs of the app could not, now and whenever its user signs in. */
  resume<Resource extends LoadableResource>(kind: UploadKind<Resource>): void {
    this.resumed.push(kind)
    void this.sendAll(kind)
  }

  /**
   * What others have seen they may have copied, and what they took away they may bring back. Only entries that are
   * still far from their turn to be sent can't have been seen.
   */
  mayOthersKnow(id: string): boolean {
    const { entries, unacknowledged } = this.store.get(HistoryState)
    const brings = ({ ops }: JournalEntry) => ops.some((op) => names(op, id))
    const place = unacknowledged.findIndex(brings)
    return place < largestBatch || entries.find(brings) !== unacknowledged[place]
  }

  private changeUser(userId: number | undefined): void {
    // It is theirs to send who made it.
    if (this.unsent) this.sender.stop()
    this.unsent = userId === undefined ? undefined : new UnsentResources(this.storage, userId)
    for (const kind of this.resumed) void this.sendAll(kind)
  }

  private async sendAll<Resource extends LoadableResource>(kind: UploadKind<Resource>): Promise<void> {
    const { unsent } = this
    if (!unsent || !kind.keptForm) return
    for (const { projectId, resource } of await unsent.findAll(kind.keptForm)) {
      const found = this.sender.prepare(kind, projectId, resource)
      try {
        const whole = await complete(kind, found.transfer, resource)
        if (this.unsent !== unsent) return
        if (whole) this.sender.send(kind, this.sender.prepare(kind, projectId, whole))
        else this.forget(kind, found)
      } catch (error) {
        logger.warn(`${resource.id} can't be read, and is not sent yet`, error)
      }
    }
  }
}

/** What the kept form has no place for lies in files beside it. */
const complete = async <Resource extends LoadableResource>(
  kind: ResourceKind<Resource>,
  transfer: Transfer<Resource>,
  kept: Resource | undefined,
): Promise<Resource | undefined> => (kept?.isLoaded ? kept : kind.readFromStorage?.(transfer))

/** Whether an edit brings in the content with this id. */
const names = (op: Command<unknown>, id: string): boolean =>
  Object.values(op).some((value) => value === id || value?.id === id)
