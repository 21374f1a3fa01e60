import { type JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import { Logger } from '@quavella/qlogger/Logger'
import { pause, persevere } from '@quavella/qutils/pause'
import type { DefaultJournalApi } from '@quavella/qv_api_client/journals/DefaultJournalApi'
import type { JournalEntryDto } from '@quavella/qv_api_client/journals/JournalEntryDto'
import type { JournalEntrySerializer } from '@quavella/qv_api_client/journals/JournalEntrySerializer'
import { BehaviorSubject, firstValueFrom, of, switchMap, timer } from 'rxjs'
import type { Verdict } from './judgeRefusal.ts'
import type { KeptEntries, KeptEntry } from './KeptEntries.ts'
import type { Membership } from './Membership.ts'
import type { SaveFailure } from './SyncState.ts'

const logger = new Logger('JournalUploader', { scope: 'ACP' })

/** No more entries are on their way at a time. */
export const largestBatch = 50
/** Entries that come while others are on their way go together after so many milliseconds. */
const gathering = 100
/** In milliseconds, at least: so long other windows have time to send their entries. */
const othersPatience = 5000
/** In milliseconds. A save that finds nobody goes on trying by itself, and nobody is told before that. */
const lateAfter = 3000
/** In milliseconds. Whoever wants to have edits in the service first goes on without them when nothing moves for so long. */
const longestPatience = 10_000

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
  readonly membership: Membership
  readonly onNumbered: (projectId: string, entries: readonly JournalEntryDto[]) => void
  /** Names the entry that was refused when its project goes on without it. */
  readonly onFailure: (failure: SaveFailure, refused?: string) => void
  /** The service takes the entries of a project again. */
  readonly onRecovery: (projectId: string) => void
}

/**
 * Sends journal entries to the service, those of each project in order, while the user who made them is signed in.
 * None is dropped while its user is in the project.
 */
export class JournalUploader {
  private readonly options: Options
  /** By user and project. */
  private readonly lanes = new Map<string, Lane>()
  private userId: number | undefined
  /** Ends when somebody else signs in. */
  private session = new AbortController()
  private resumed = Promise.resolve()
  private ownerless: readonly (readonly [projectId: string, entries: readonly JournalEntry[]])[] = []

  constructor(options: Options) {
    this.options = options
  }

  /** What was done while nobody was signed in is the work of the one who signs in next. */
  setUser(userId: number | undefined): void {
    if (userId === this.userId) return
    this.userId = userId
    this.session.abort()
    this.session = new AbortController()
    if (userId === undefined) return
    this.resumed = this.resume(userId, this.session.signal)
    const { ownerless } = this
    this.ownerless = []
    for (const [projectId, entries] of ownerless) this.add(projectId, entries)
  }

  add(projectId: string, entries: readonly JournalEntry[]): void {
    const { userId } = this
    if (projectId === '' || entries.length === 0) return
    if (userId === undefined) {
      this.ownerless = [...this.ownerless, [projectId, entries]]
      return
    }
    const { kept, serializer } = this.options
    const originator = new Originator({ userId, name: undefined })
    const written = entries.map((entry) => kept.keep(serializer.toDto(projectId, entry.copy({ originator }))))
    this.laneOf(userId, projectId).add(written, this.session.signal)
  }

  /** Completes when the service has, or refuses, all that the user did to the project before. */
  async settle(projectId: string): Promise<void> {
    await this.resumed
    if (this.userId !== undefined) await this.laneOf(this.userId, projectId).settle()
  }

  /** Whether the app must not end now: the service does not have all edits, and the device could not keep them. */
  get isAnythingAtRisk(): boolean {
    return this.ownerless.length > 0 || this.options.kept.isIncomplete
  }

  /** Sends all that waits without gathering more, as when the page may go away. */
  hurry(): void {
    for (const lane of this.lanes.values()) lane.hurry()
  }

  dispose(): void {
    this.session.abort()
  }

  /** Goes on with what the user's last session here, and other runs of the app, could not send. */
  private async resume(userId: number, session: AbortSignal): Promise<void> {
    for (const lane of this.lanes.values()) if (lane.userId === userId) lane.add([], session)
    const left = await this.options.kept.findLeft(userId)
    this.takeOver(userId, left, session)
    void this.watchOthers(userId, left, session)
  }

  private takeOver(userId: number, left: readonly KeptEntry[], session: AbortSignal): void {
    for (const [projectId, entries] of Map.groupBy(left, ({ entry }) => entry.projectId)) {
      this.laneOf(userId, projectId).add(entries, session)
    }
  }

  /** Sends what other windows don't get rid of: they may have been closed. */
  private async watchOthers(
    userId: number,
    taken: readonly KeptEntry[],
    session: AbortSignal,
  ): Promise<void> {
    const known = new Set(taken.map(({ entry }) => entry.clientUuid))
    let before = new Set<string>()
    for (;;) {
      await pause(othersPatience, session)
      if (session.aborted) return
      const left = (await this.options.kept.findLeft(userId)).filter(
        ({ entry }) => !known.has(entry.clientUuid),
      )
      const late = left.filter(({ entry }) => before.has(entry.clientUuid))
      before = new Set(left.map(({ entry }) => entry.clientUuid))
      for (const { entry } of late) known.add(entry.clientUuid)
      this.takeOver(userId, late, session)
    }
  }

  private laneOf(userId: number, projectId: string): Lane {
    const key = `${userId}/${projectId}`
    const lane = this.lanes.get(key) ?? new Lane(userId, projectId, this.options)
    this.lanes.set(key, lane)
    return lane
  }
}

/** The entries of one user in one project on their way. */
class Lane {
  readonly userId: number
  private readonly projectId: string
  private readonly options: Options
  private queue: readonly KeptEntry[] = []
  private batchSize = largestBatch
  /** Told anew with each step. "late": the service has not answered yet. "waiting": it does not take them now. */
  private readonly state = new BehaviorSubject<'empty' | 'busy' | 'late' | 'waiting'>('empty')
  /** The session for which the lane is at work. */
  private session: AbortSignal | undefined
  private gatheringEnds = new AbortController()

  constructor(userId: number, projectId: string, options: Options) {
    this.userId = userId
    this.projectId = projectId
    this.options = options
  }

  add(entries: readonly KeptEntry[], session: AbortSignal): void {
    this.queue = [...this.queue, ...entries]
    if (this.session !== session) void this.run(session)
  }

  hurry(): void {
    this.gatheringEnds.abort()
  }

  async settle(): Promise<void> {
    const isOver = (state: string) => state === 'empty' || state === 'waiting'
    const end = switchMap((state: string) => (isOver(state) ? of(0) : timer(longestPatience)))
    await firstValueFrom(this.state.pipe(end))
  }

  private async run(session: AbortSignal): Promise<void> {
    this.session = session
    if (this.queue.length > 0) this.state.next('busy')
    while (this.queue.length > 0) {
      await persevere(session, () => this.send(session))
      if (session.aborted) return
      if (this.queue.length > 0 && this.queue.length < this.batchSize) await this.gather(session)
    }
    this.session = undefined
    this.state.next('empty')
  }

  private async gather(session: AbortSignal): Promise<void> {
    await pause(gathering, AbortSignal.any([this.gatheringEnds.signal, session]))
    this.gatheringEnds = new AbortController()
  }

  /** Whether to go on at once. */
  private async send(session: AbortSignal): Promise<boolean> {
    const { projectId, options } = this
    const { isPresent, connectionId = '' } = options.presence
    const batch = this.queue.slice(0, this.batchSize)
    const entries = batch.map(({ entry }) => entry)
    const lateness = setTimeout(() => this.wait('late', new Error('The service does not answer')), lateAfter)
    try {
      const numbered = await options.journalApi.saveJournalEntries(
        projectId,
        connectionId,
        entries,
        isPresent,
        session,
      )
      options.onNumbered(projectId, numbered)
    } catch (error) {
      const verdict = await options.membership.judge(error, projectId, this.userId)
      return !session.aborted && this.fail(batch, error, verdict)
    } finally {
      clearTimeout(lateness)
    }
    this.forget(batch)
    this.batchSize = Math.min(2 * this.batchSize, largestBatch)
    this.recover()
    return true
  }

  /** Whether to go on at once. */
  private fail([first, ...others]: readonly KeptEntry[], error: unknown, verdict: Verdict): boolean {
    const { projectId, options } = this
    switch (verdict) {
      case 'later':
        this.wait('waiting', error)
        return false
      case 'gone':
        logger.warn(`Project ${projectId} is gone, and with it ${this.queue.length} edits`, error)
        this.forget(this.queue)
        options.onFailure({ projectId, error, edits: 'dropped' })
        return true
      case 'never':
        this.recover()
        // Entries may be too large only together, or a single one be at fault: the next go one by one.
        this.batchSize = 1
        if (first && others.length === 0) this.putAside(first, error)
        return true
    }
  }

  private wait(reason: 'late' | 'waiting', error: unknown): void {
    const { projectId, options, state } = this
    logger.warn(`Edits of project ${projectId} are not sent yet`, error)
    if (state.value === 'busy') options.onFailure({ projectId, error, edits: 'waiting' })
    if (state.value !== 'waiting') state.next(reason)
  }

  private putAside(refused: KeptEntry, error: unknown): void {
    const { projectId, options } = this
    logger.error(`An edit of project ${projectId} is refused for good`, error)
    this.queue = this.queue.filter((waiting) => waiting !== refused)
    void options.kept.putAside(refused, String(error))
    options.onFailure({ projectId, error, edits: 'refused' }, refused.entry.clientUuid)
  }

  private forget(entries: readonly KeptEntry[]): void {
    const done = new Set(entries)
    this.queue = this.queue.filter((waiting) => !done.has(waiting))
    for (const entry of entries) this.options.kept.forget(entry)
  }

  private recover(): void {
    const { value: earlier } = this.state
    this.state.next('busy')
    if (earlier !== 'busy') this.options.onRecovery(this.projectId)
  }
}
