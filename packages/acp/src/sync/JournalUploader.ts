import { type JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import { Logger } from '@quavella/qlogger/Logger'
import type { NewEntry } from '@quavella/qv_api_client/contract/journal'
import type { DefaultJournalApi } from '@quavella/qv_api_client/journals/DefaultJournalApi'
import type { JournalEntryDto } from '@quavella/qv_api_client/journals/JournalEntryDto'
import type { JournalEntrySerializer } from '@quavella/qv_api_client/journals/JournalEntrySerializer'
import type { KeptEntries } from './KeptEntries.ts'
import { pause, persevere } from './pause.ts'

const logger = new Logger('JournalUploader', { scope: 'ACP' })

const batchSize = 50
/** Entries that come while others are on their way go together after so many milliseconds. */
const gathering = 100

/** The live connection, as far as it matters to what is sent. */
export interface Presence {
  /** Others are there, and want each entry at once. */
  readonly isPresent: boolean
  readonly connectionId: string | undefined
}

interface Options {
  readonly journalApi: DefaultJournalApi
  readonly serializer: JournalEntrySerializer
  readonly kept: KeptEntries
  readonly presence: Presence
  readonly onNumbered: (projectId: string, entries: readonly JournalEntryDto[]) => void
}

/** Sends journal entries to the service, those of each project in order. None is ever dropped. */
export class JournalUploader {
  private readonly options: Options
  private readonly lanes = new Map<string, Lane>()
  private readonly closed = new AbortController()
  private user: Originator = Originator.empty

  constructor(options: Options) {
    this.options = options
  }

  /** While nobody is signed in, entries wait. */
  setUser(user: Originator): void {
    this.user = user
    if (user.userId !== undefined) for (const lane of this.lanes.values()) void lane.run()
  }

  add(projectId: string, entries: readonly JournalEntry[]): void {
    if (projectId === '' || entries.length === 0) return
    const lane =
      this.lanes.get(projectId) ?? new Lane(projectId, this.options, this.closed.signal, () => this.user)
    this.lanes.set(projectId, lane)
    lane.add(entries)
  }

  /** Sends what earlier runs of the app could not. */
  async sendLeft(projectId: string): Promise<void> {
    const { userId } = this.user
    if (userId === undefined) return
    const { kept, journalApi } = this.options
    await kept.sendLeft(userId, projectId, (entries) =>
      journalApi.saveJournalEntries(projectId, '', entries, false, this.closed.signal),
    )
  }

  /** Sends all that waits without gathering more, as when the page may go away. */
  hurry(): void {
    for (const lane of this.lanes.values()) lane.hurry()
  }

  dispose(): void {
    this.closed.abort()
  }
}

/** The entries of one project on their way. */
class Lane {
  private readonly projectId: string
  private readonly options: Options
  private readonly closed: AbortSignal
  private readonly getUser: () => Originator
  private queue: readonly JournalEntry[] = []
  private isRunning = false
  private gatheringEnds = new AbortController()

  constructor(projectId: string, options: Options, closed: AbortSignal, getUser: () => Originator) {
    this.projectId = projectId
    this.options = options
    this.closed = closed
    this.getUser = getUser
  }

  add(entries: readonly JournalEntry[]): void {
    this.queue = [...this.queue, ...entries]
    void this.keep()
    void this.run()
  }

  hurry(): void {
    this.gatheringEnds.abort()
  }

  async run(): Promise<void> {
    if (this.isRunning) return
    this.isRunning = true
    while (this.queue.length > 0 && this.getUser().userId !== undefined) {
      const batch = this.queue.slice(0, batchSize)
      await persevere(this.closed, () => this.send(batch))
      if (this.closed.aborted) return
      this.queue = this.queue.slice(batch.length)
      void this.keep()
      if (this.queue.length > 0) await this.gather()
    }
    this.isRunning = false
  }

  private async gather(): Promise<void> {
    this.gatheringEnds = new AbortController()
    await pause(gathering, AbortSignal.any([this.gatheringEnds.signal, this.closed]))
  }

  /** Whether the service has the entries now. */
  private async send(batch: readonly JournalEntry[]): Promise<boolean> {
    const { journalApi, presence, onNumbered } = this.options
    const { isPresent, connectionId = '' } = presence
    try {
      const numbered = await journalApi.saveJournalEntries(
        this.projectId,
        connectionId,
        batch.map((entry) => this.write(entry)),
        isPresent,
        this.closed,
      )
      onNumbered(this.projectId, numbered)
      return true
    } catch (error) {
      if (!this.closed.aborted) logger.warn(`Edits of project ${this.projectId} are not sent yet`, error)
      return false
    }
  }

  private keep(): Promise<void> {
    const { userId } = this.getUser()
    if (userId === undefined) return Promise.resolve()
    return this.options.kept.keep(
      userId,
      this.projectId,
      this.queue.map((entry) => this.write(entry)),
    )
  }

  /** Whoever edited before signing in is the one who signed in. */
  private write(entry: JournalEntry): NewEntry {
    const originator = entry.originator.userId === undefined ? this.getUser() : entry.originator
    return this.options.serializer.toDto(this.projectId, entry.copy({ originator }))
  }
}
