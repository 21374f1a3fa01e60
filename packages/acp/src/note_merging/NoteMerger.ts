import { type Command, program } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import type { RootState } from '@quavella/freedux/RootState'
import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import { NoteData } from '@quavella/qproject/content/NoteData'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { partition } from '@quavella/qutils/iterables'
import { ignored } from '@quavella/qutils/promises'
import type { Subscription } from 'rxjs'
import { HistoryState } from '../history/HistoryState.ts'
import { findSwitches } from '../history/historyCommands.ts'
import { committedProject } from '../history/projectsOfHistory.ts'
import { GetProject } from '../project_management/commands/projectCommands.ts'
import { SetRegionData } from '../project_management/commands/regionCommands.ts'
import type { RegionRef } from '../project_management/editing.ts'
import { findNoteChanges, notesOf } from '../project_management/noteEdits.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import type { DownloadKind } from '../resources/ResourceKind.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { ResourcesState } from '../resources/ResourcesState.ts'
import { bringBack, findHeirs } from './bringBack.ts'
import { carryNotes } from './carryNotes.ts'
import { NoteHistory } from './NoteHistory.ts'
import { findOverwritten, follow, type NoteSource, type Overwritten } from './overwrittenNotes.ts'
import { addBelated, findStrayNotes, keepUnlessErased, type StrayNotes } from './strayNotes.ts'

/** Changes that come together are looked at together, after so many milliseconds. */
const gathering = 10

/** What is missing after somebody has written over notes, or into a region that was gone. */
interface Mend {
  readonly edit: Command
  /** The latest notes that anybody gave to the region. */
  readonly present: NoteData
  /** The entry after which it is missing. */
  readonly entryId: string
}

/**
 * Keeps the notes of people who write in one region at the same time.
 *
 * They have to be merged, since the journal holds no notes, only the names of contents: an edit puts new content in the
 * place of the old, and of two at once the later one writes over the earlier. The outcome has to get a name, too, that
 * stored songs, mixes and whoever comes later can go by. So no app merges for itself alone: one sends it, as an edit.
 *
 * Each edit also names the notes that it was made from, and whoever removes a region names those that go with it. So each
 * app finds in the history alone
 * - what the notes would be had each edit been made to what lay there (`findOverwritten`),
 * - what was written into a region that others have removed or split meanwhile (`findStrayNotes`, `bringBack`).
 *
 * The app in which the later edit was made sends what is missing, in an entry without a name. Others do so in its place
 * when it is gone. Whoever stores a song asks `awaitsMerge` whether somebody has still to do it. Apps that differ, since
 * one of them lacks notes, come to rest all the same: see `isOverruled`.
 */
export class NoteMerger implements Service, NoteSource {
  private readonly loader: ResourceLoaderService
  private readonly download: DownloadKind<NoteData>
  private store!: BaseStore
  private subscription: Subscription | undefined
  private timer: ReturnType<typeof setTimeout> | undefined
  private projectId = ''
  private history = HistoryState.empty
  private resources = ResourcesState.empty
  /** Entries that were made here. */
  private readonly own = new Set<string>()
  private noteHistory = new NoteHistory()
  private missing = new Map<string, NoteData>()
  /** The ids of notes that could not be had. They may still be found. */
  private readonly lost = new Set<string>()
  /** There are notes to merge once the service has numbered what was done to their region. */
  private awaitsNumbers = false
  /** When to do what its author should have done, by the id of the present notes. */
  private dueTimes = new Map<string, number>()

  constructor(loader: ResourceLoaderService, download: DownloadKind<NoteData>) {
    this.loader = loader
    this.download = download
  }

  async init(store: BaseStore): Promise<void> {
    this.store = store
    this.subscription = store.rootStateStream.subscribe((root) => this.follow(root))
  }

  async dispose(): Promise<void> {
    this.subscription?.unsubscribe()
    clearTimeout(this.timer)
  }

  private follow(root: RootState): void {
    const { id } = root.get(ProjectState).project
    if (id !== this.projectId) this.startAnew(id)
    const [history, resources] = [root.get(HistoryState), root.get(ResourcesState)]
    const [earlier, hadResources] = [this.history, this.resources]
    this.history = history
    this.resources = resources
    if (history !== earlier) {
      for (const entry of history.unacknowledged) {
        if (this.own.has(entry.id)) continue
        this.own.add(entry.id)
        this.followSwitches(entry)
      }
      const latest = history.entries.last
      const isOfOthers = latest !== undefined && !this.own.has(latest.id)
      const hasNumbers = this.awaitsNumbers && history.lastSequenceNumber > earlier.lastSequenceNumber
      if (isOfOthers || hasNumbers || history.rewinds !== earlier.rewinds) this.checkSoon(gathering)
    }
    if (resources !== hadResources && this.missing.size + this.lost.size > 0) this.checkSoon(gathering)
  }

  private startAnew(projectId: string): void {
    this.loader.setPendingDownloads(this.download, projectId, [])
    this.projectId = projectId
    this.history = HistoryState.empty
    this.own.clear()
    this.noteHistory = new NoteHistory()
    this.missing.clear()
    this.lost.clear()
    this.awaitsNumbers = false
    this.dueTimes.clear()
  }

  private checkSoon(delay: number): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.check(), delay)
  }

  private check(): void {
    this.missing = new Map()
    this.awaitsNumbers = false
    const mends = this.findMends()
    this.loader.setPendingDownloads(this.download, this.projectId, [...this.missing.values()])
    this.sendDue(mends)
  }

  private findMends(): readonly Mend[] {
    const root = this.store.rootStateStream.value
    // What was judged without them is judged anew.
    if ([...this.lost].some((id) => this.resources.getResource(NoteData, id)?.isLoaded)) {
      this.lost.clear()
      this.noteHistory = new NoteHistory()
    }
    const history = this.noteHistory.follow(root)
    const overwritten = this.takeComplete(findOverwritten(root, history, this))
    const strays = this.takeComplete(findStrayNotes(root, history, this))
    return [
      ...overwritten.map((notes) => ({ ...notes, edit: restore(notes) })),
      ...strays.flatMap((notes) => this.collect(notes) ?? []),
    ]
  }

  /** Others take over when whoever should is gone. Most often somebody is about to. */
  private sendDue(mends: readonly Mend[]): void {
    const now = performance.now()
    this.dueTimes = new Map(
      mends.map(({ entryId, present: { id } }) => [
        id,
        this.own.has(entryId) ? now : (this.dueTimes.get(id) ?? now + 1000 + 2000 * Math.random()),
      ]),
    )
    for (const { present, edit } of mends) {
      if ((this.dueTimes.get(present.id) ?? 0) <= now) this.send(edit)
    }
    const next = Math.min(...[...this.dueTimes.values()].filter((time) => time > now))
    if (Number.isFinite(next)) this.checkSoon(next - now)
  }

  /** The others are looked at again once the service has numbered more. */
  private takeComplete<Notes extends { readonly isComplete: boolean }>(
    found: readonly Notes[],
  ): readonly Notes[] {
    const [complete, early] = partition(found, ({ isComplete }) => isComplete)
    if (early.length > 0) this.awaitsNumbers = true
    return complete
  }

  /** None while notes are missing that are to come together. */
  private collect(stray: StrayNotes): Mend | undefined {
    const { region, track, latest: present, entryId } = stray
    const place = { trackId: track.id, regionId: region.id }
    const heirs = findHeirs(committedProject(this.store.rootStateStream.value), stray)
    const [from, to, ...belated] = this.load([stray.from, stray.to, ...stray.belated], place) ?? []
    const waiting = heirs.filter(({ noteData }) => noteData.isLoading)
    for (const { noteData } of waiting) this.missing.set(noteData.id, noteData)
    if (waiting.length > 0) return undefined
    // A note that seems to be there would go when its region is put right.
    if (heirs.some((heir) => this.isWrong(heir))) {
      this.awaitsNumbers = true
      return undefined
    }
    // Of content that is lost nothing can be kept.
    if (!from?.isLoaded || !to?.isLoaded) return undefined
    const loaded = { ...stray, from: addBelated(from, belated), to }
    return { present, entryId, edit: bringBack({ ...loaded, to: keepUnlessErased(loaded, this) }) }
  }

  /** Whether others have written over notes there. */
  private isWrong({ id, noteData }: NoteRegion): boolean {
    const edits = this.noteHistory.edits.get(id) ?? []
    return edits.at(-1)?.after.id === noteData.id && follow(edits, this)?.id !== noteData.id
  }

  /** With their notes; none while some are still to come. */
  load(parts: readonly NoteData[], place: RegionRef): readonly NoteData[] | undefined {
    const found = parts.map((part) => this.find(part, place))
    const missing = found.filter(({ isLoading }) => isLoading)
    for (const part of missing) this.missing.set(part.id, part)
    for (const { id, isLoaded, isLoading } of found) if (!isLoaded && !isLoading) this.lost.add(id)
    return missing.length > 0 ? undefined : found
  }

  /** With its notes, if they are here. */
  find(data: NoteData, { trackId }: RegionRef): NoteData {
    if (data.isLoaded && !data.isLoading) return data
    const known = this.resources.getResource(NoteData, data.id)
    const type = committedProject(this.store.rootStateStream.value).tracks.get(trackId)?.type
    if (!known) return data
    return known.blob instanceof NoteBlob && type
      ? known.copy({ blob: known.blob.shiftForTrackType(type) })
      : known
  }

  /** Later edits still have the notes that an undo should take away, and lack those that a redo brings back. */
  private followSwitches(entry: JournalEntry): void {
    for (const { journalEntryId, enabled } of findSwitches([entry])) {
      const switched = this.history.entries.findLast(({ id }) => id === journalEntryId)
      for (const { base, data, ...place } of findNoteChanges(switched?.ops ?? [])) {
        const before = this.find(base ?? data, place)
        const after = this.find(data, place)
        if (!before.isLoaded || !after.isLoaded) continue
        this.send(
          changeNotes(place, (present) => {
            if (!present.isLoaded) return present
            const [from, to] = enabled ? [before, after] : [after, before]
            return carryNotes({ from, to, onto: present }, present)
          }),
        )
      }
    }
  }

  private send(command: Command): void {
    void ignored(this.store.perform(command, 'persist'))
  }
}

const restore = ({ place, present: { id }, wanted }: Overwritten): Command =>
  changeNotes(place, (present) => (present.id === id ? wanted : present))

const changeNotes = (place: RegionRef, change: (present: NoteData) => NoteData): Command =>
  program(function* () {
    const present = notesOf(yield* new GetProject(), place)
    const data = present && change(present)
    if (data && data !== present) {
      yield* new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: false })
    }
  })
