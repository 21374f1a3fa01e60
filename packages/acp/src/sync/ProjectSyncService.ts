import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import type { BaseStore } from '@quavella/freedux/Store'
import { RemoteException } from '@quavella/qapirequest/RemoteException'
import { Logger } from '@quavella/qlogger/Logger'
import { Sequencer } from '@quavella/qutils/Sequencer'
import { AcknowledgeEntries } from '../history/AcknowledgeEntries.ts'
import { HistoryState } from '../history/HistoryState.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import { failToOpen, type LoadedProject, openProject } from './openProject.ts'
import { findUnknownTargets, type ProjectJournal } from './ProjectJournal.ts'
import { persevere } from './pause.ts'

const logger = new Logger('ProjectSyncService', { scope: 'ACP' })

/** Keeps the open project in step with the service: loads it, then takes in all numbered entries without gaps. */
export class ProjectSyncService {
  private readonly store: BaseStore
  private readonly journal: ProjectJournal
  private readonly sendLeft: (projectId: string) => Promise<void>
  private readonly sequencer = new Sequencer()
  private opened = new AbortController()
  private isCatchingUp = false

  constructor(store: BaseStore, journal: ProjectJournal, sendLeft: (projectId: string) => Promise<void>) {
    this.store = store
    this.journal = journal
    this.sendLeft = sendLeft
  }

  /** Loads the project that was just opened; "" closes the one that was open. */
  open(projectId: string): void {
    this.opened.abort()
    this.opened = new AbortController()
    const { signal } = this.opened
    if (projectId === '') return
    void this.sequencer.run(() => persevere(signal, () => this.load(projectId)))
  }

  /** Takes in entries that the service has numbered, in whatever order they come. */
  receive(projectId: string, entries: readonly JournalEntry[]): Promise<void> {
    return this.sequencer.run(async () => {
      const first = this.lastNumber + 1
      const news = entries
        .filter(({ sequenceNumber = 0 }) => sequenceNumber >= first)
        .toSorted((a, b) => (a.sequenceNumber ?? 0) - (b.sequenceNumber ?? 0))
      const last = news.at(-1)?.sequenceNumber
      if (last === undefined || !this.isOpen(projectId)) return
      const isWhole = news.length === last - first + 1
      if (isWhole) await this.acknowledge(projectId, news)
      else void this.catchUp(projectId)
    })
  }

  /** Fetches what the service has numbered meanwhile. */
  async catchUp(projectId: string): Promise<void> {
    if (this.isCatchingUp) return
    this.isCatchingUp = true
    const { signal } = this.opened
    await this.sequencer.run(() => {
      this.isCatchingUp = false
      return persevere(signal, () => this.fetchNews(projectId))
    })
  }

  dispose(): void {
    this.opened.abort()
  }

  private get lastNumber(): number {
    return this.store.rootStateStream.value.get(HistoryState).lastSequenceNumber
  }

  private isOpen(projectId: string): boolean {
    return this.store.rootStateStream.value.get(ProjectState).project.id === projectId
  }

  private async load(projectId: string): Promise<boolean> {
    try {
      await this.sendLeft(projectId)
      await this.show(await this.journal.load(projectId))
      return true
    } catch (error) {
      if (error instanceof RemoteException) return false
      logger.error(`Project ${projectId} could not be loaded`, error)
      await this.store.perform(failToOpen(projectId, error))
      return true
    }
  }

  private show(loaded: LoadedProject): Promise<void> {
    return this.store.perform(openProject(loaded))
  }

  private async fetchNews(projectId: string): Promise<boolean> {
    if (!this.isOpen(projectId)) return true
    try {
      const last = (await this.journal.journalApi.getMaxSequenceNumber(projectId)) ?? 0
      await this.acknowledge(projectId, await this.journal.fetchEntries(projectId, this.lastNumber + 1, last))
      return true
    } catch (error) {
      logger.warn(`Edits of others in project ${projectId} are not here yet`, error)
      return false
    }
  }

  private async acknowledge(projectId: string, entries: readonly JournalEntry[]): Promise<void> {
    const known = this.store.rootStateStream.value.get(HistoryState).entries
    // Others may undo what lies before the snapshot from which this history began.
    const isCovered = [...findUnknownTargets(entries)].every((id) => known.some((entry) => entry.id === id))
    if (isCovered) await this.store.perform(new AcknowledgeEntries(projectId, entries))
    else await this.show(await this.journal.load(projectId))
  }
}
