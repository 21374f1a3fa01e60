/*
 * Brings the store level with the entries the service has numbered. Opening, receiving and
 * catching up all queue their work in one sequencer, and news is judged by the last number in the
 * history. News that follows without a gap, and touches only what the history here can account
 * for, is acknowledged; otherwise the service is asked, and if need be the project is loaded anew.
 * Work that returns false is tried again, while the signal of the latest `open` keeps outdated
 * results out of the store.
 */
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import type { BaseStore } from '@quavella/freedux/Store'
import { ServiceNotAvailableException } from '@quavella/qapirequest/ApiException'
import { RemoteException } from '@quavella/qapirequest/RemoteException'
import { Logger } from '@quavella/qlogger/Logger'
import { persevere } from '@quavella/qutils/pause'
import { Sequencer } from '@quavella/qutils/Sequencer'
import { AcknowledgeEntries } from '../history/AcknowledgeEntries.ts'
import {
  concernsRegion,
  concernsTrack,
  findRegionsWrittenTo,
  findTracksWorkedOn,
} from '../history/additions.ts'
import { indexOfEntry } from '../history/fates.ts'
import { HistoryState } from '../history/HistoryState.ts'
import { committedProject } from '../history/projectsOfHistory.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import { UserState } from '../user/UserState.ts'
import { failToSave } from './failToSave.ts'
import type { Membership } from './Membership.ts'
import { failToOpen, type LoadedProject, openProject } from './openProject.ts'
import { findUnknownTargets, type ProjectJournal } from './ProjectJournal.ts'
import { SetLoadFailure, SyncState } from './SyncState.ts'

const logger = new Logger('ProjectSyncService', { scope: 'ACP' })

/** In milliseconds: who waits longer for a project is told why. */
const unexplainedWait = 3000

/** Keeps the open project in step with the service: loads it, then takes in all numbered entries without gaps. */
export class ProjectSyncService {
  private readonly store: BaseStore
  private readonly journal: ProjectJournal
  private readonly membership: Membership
  private readonly settleEdits: (projectId: string) => Promise<void>
  private readonly sequencer = new Sequencer()
  /**
   * Replaced with each `open`. Running work holds the signal it began with, so an aborted one
   * means that its project is no longer wanted.
   */
  private opened = new AbortController()
  private isCatchingUp = false

  /** `settleEdits` completes when the service has what the user did to a project before. */
  constructor(
    store: BaseStore,
    journal: ProjectJournal,
    membership: Membership,
    settleEdits: (projectId: string) => Promise<void>,
  ) {
    this.store = store
    this.journal = journal
    this.membership = membership
    this.settleEdits = settleEdits
  }

  /** Loads the project that was just opened; "" closes the one that was open. */
  open(projectId: string): void {
    this.opened.abort()
    this.opened = new AbortController()
    const { signal } = this.opened
    if (projectId === '') return
    // Taken once, outside the tries, so that the wait is measured over all of them.
    const start = performance.now()
    void this.sequencer.run(() => persevere(signal, () => this.load(projectId, signal, start)))
  }

  /** Takes in entries that the service has numbered, in whatever order they come. */
  receive(projectId: string, entries: readonly JournalEntry[]): Promise<void> {
    return this.sequencer.run(async () => {
      const last = this.history.lastSequenceNumber
      // With 7 as the last number, entries 9, 6 and 8 become 8 and 9. One without a number counts
      // as 0 and drops out.
      const news = entries
        .filter(({ sequenceNumber = 0 }) => sequenceNumber > last)
        .toSorted((a, b) => (a.sequenceNumber ?? 0) - (b.sequenceNumber ?? 0))
      if (news.length === 0 || !this.isOpen(projectId)) return
      // After 7, the news 8 and 9 are whole, since 9 = 7 + 2; 8 and 10 are not, since 10 is not 9.
      const isWhole = news.at(-1)?.sequenceNumber === last + news.length
      // A catch-up queues in this same sequencer, so it is not awaited here: this work would wait
      // for what can only start after it.
      if (isWhole && this.covers(news)) await this.store.perform(new AcknowledgeEntries(projectId, news))
      else void this.catchUp(projectId)
    })
  }

  /** Fetches what the service has numbered meanwhile. */
  async catchUp(projectId: string): Promise<void> {
    if (this.isCatchingUp) return
    this.isCatchingUp = true
    const { signal } = this.opened
    await this.sequencer.run(() => {
      // Cleared before the fetch: a gap noticed while it runs may concern entries numbered after
      // the service was asked, and needs another turn.
      this.isCatchingUp = false
      return persevere(signal, () => this.fetchNews(projectId, signal))
    })
  }

  dispose(): void {
    this.opened.abort()
  }

  private get history(): HistoryState {
    return this.store.get(HistoryState)
  }

  private isOpen(projectId: string): boolean {
    return this.store.get(ProjectState).project.id === projectId
  }

  /** Others may undo what lies before the snapshot from which the history here began, or bring back what was undone there. */
  private covers(news: readonly JournalEntry[]): boolean {
    const { entries, lastUnknown } = this.history
    // A track or region passes if the project has it, if some entry here concerns it, or if
    // `lastUnknown` is 0. One that is gone from the project can thus still be known through the
    // history.
    const project = committedProject(this.store.rootStateStream.value)
    const isTrackKnown = (trackId: string) =>
      project.tracks.has(trackId) ||
      lastUnknown === 0 ||
      entries.find((entry) => concernsTrack(entry, trackId)) !== undefined
    const isRegionKnown = (regionId: string) =>
      project.maybeGetRegion(regionId) !== undefined ||
      lastUnknown === 0 ||
      entries.find((entry) => concernsRegion(entry, regionId)) !== undefined
    // An undo of an entry passes if that entry is in the history here or comes with the news. One
    // failed test rejects all the news.
    return (
      [...findUnknownTargets(news)].every((target) => indexOfEntry(entries, target) >= 0) &&
      [...findTracksWorkedOn(news)].every(isTrackKnown) &&
      [...findRegionsWrittenTo(news)].every(isRegionKnown)
    )
  }

  /**
   * True ends the tries, even after a final failure; false asks for another.
   */
  private async load(projectId: string, signal: AbortSignal, start: number): Promise<boolean> {
    try {
      const loaded = await this.fetchProject(projectId, false, this.settleEdits(projectId))
      if (!signal.aborted) await this.store.perform(openProject(loaded))
      return true
    } catch (error) {
      if (error instanceof RemoteException || error instanceof ServiceNotAvailableException) {
        if (!signal.aborted && performance.now() - start > unexplainedWait)
          await this.explainWait(projectId, error)
        return false
      }
      logger.error(`Project ${projectId} could not be loaded`, error)
      if (!signal.aborted) await this.store.perform(failToOpen(projectId, error))
      return true
    }
  }

  /** Once is enough: whoever reads it is not to be disturbed by each further try. */
  private async explainWait(projectId: string, error: unknown): Promise<void> {
    if (this.store.get(SyncState).loadFailure) return
    await this.store.perform(new SetLoadFailure({ projectId, error, isWaiting: true }))
  }

  private async fetchProject(
    projectId: string,
    isRestored: boolean,
    settled?: Promise<void>,
  ): Promise<LoadedProject> {
    const getOwn = () => {
      // Read at each call, since the user may edit while the journal is being fetched. After a
      // restoration the entries of the history count as the user's own too, because the service
      // may no longer have them.
      const { entries, unacknowledged, undoStack, redoStack } = this.history
      return [...(isRestored ? entries : []), ...unacknowledged, ...undoStack, ...redoStack]
    }
    const loaded = await this.journal.load(projectId, getOwn, settled)
    return { ...loaded, isRestored }
  }

  /**
   * Whether the service was given back an earlier copy of its records: then it has something else, or nothing, under
   * the latest number that is known here. `found` begins with that number.
   */
  private isRestored([latest]: readonly JournalEntry[]): boolean {
    const { entries, lastSequenceNumber } = this.history
    if (lastSequenceNumber === 0) return false
    // With 40 known here, a service that has only reached 35 yields an empty list, so it was
    // restored. An entry 40 with another id says the same. If the history holds no entry 40, there
    // is no id to compare and the answer is no.
    if (latest?.sequenceNumber !== lastSequenceNumber) return true
    const known = entries.findLast(({ sequenceNumber }) => sequenceNumber === lastSequenceNumber)
    return known !== undefined && known.id !== latest.id
  }

  private async fetchNews(projectId: string, signal: AbortSignal): Promise<boolean> {
    if (!this.isOpen(projectId)) return true
    try {
      const last = (await this.journal.journalApi.getMaxSequenceNumber(projectId)) ?? 0
      const known = this.history.lastSequenceNumber
      // Begins at the known number, not after it, so that `isRestored` can compare that entry; the
      // filter below drops it again.
      const found = await this.journal.fetchEntries(projectId, known, last)
      const isRestored = this.isRestored(found)
      const news = found.filter(({ sequenceNumber = 0 }) => sequenceNumber > known)
      const change =
        !isRestored && this.covers(news)
          ? new AcknowledgeEntries(projectId, news)
          : openProject(await this.fetchProject(projectId, isRestored))
      if (!signal.aborted) await this.store.perform(change)
      return true
    } catch (error) {
      const userId = this.store.get(UserState).user?.id
      // Only 'gone' is final; after any other verdict the news is asked for again.
      if ((await this.membership.judge(error, projectId, userId)) === 'gone') {
        if (!signal.aborted) await this.store.perform(failToSave({ projectId, error, edits: 'dropped' }))
        return true
      }
      logger.warn(`Edits of others in project ${projectId} are not here yet`, error)
      return false
    }
  }
}
