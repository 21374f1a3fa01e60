import { type Command, program } from '@quavella/freedux/Command'
import type { Invariant } from '@quavella/freedux/Invariant'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import type { RootState } from '@quavella/freedux/RootState'
import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { NoteData } from '@quavella/qproject/content/NoteData'
import type { Project } from '@quavella/qproject/project/Project'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { collect, partition } from '@quavella/qutils/iterables'
import { ignored } from '@quavella/qutils/promises'
import { isUuidOfText } from '@quavella/qutils/uuidOf'
import type { Subscription } from 'rxjs'
import { HistoryState } from '../history/HistoryState.ts'
import { commit, findSwitches } from '../history/historyCommands.ts'
import { committedProject } from '../history/projectsOfHistory.ts'
import { GetProject } from '../project_management/commands/projectCommands.ts'
import { SetRegionData } from '../project_management/commands/regionCommands.ts'
import type { RegionRef } from '../project_management/editing.ts'
import { findNoteChanges, notesOf } from '../project_management/noteEdits.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import type { DownloadKind, UploadKind } from '../resources/ResourceKind.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { ResourcesState } from '../resources/ResourcesState.ts'
import { bringBack, findHeirs } from './bringBack.ts'
import { carryNotes } from './carryNotes.ts'
import { KnownNotes } from './KnownNotes.ts'
import { NoteHistory } from './NoteHistory.ts'
import { findOverwritten, findShown, follow, type Overwritten } from './overwrittenNotes.ts'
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
 * Until that is merged, each app shows what it will be (`findShown`), and an edit of that names it, too. The app in which
 * the later edit was made sends what is missing, in an entry without a name. Others do so in its place when it is gone.
 * Whoever stores a song asks `awaitsMerge` whether somebody has still to do it. Apps that differ, since one of them lacks
 * notes, come to rest all the same: see `isOverruled`.
 */
export class NoteMerger implements Service, Invariant {
  private readonly loader: ResourceLoaderService
  private readonly notes: DownloadKind<NoteData> & UploadKind<NoteData>
  private store!: BaseStore
  private subscription: Subscription | undefined
  private timer: ReturnType<typeof setTimeout> | undefined
  private projectId = ''
  private history = HistoryState.empty
  private resources = ResourcesState.empty
  /** Entries that were made here. */
  private readonly own = new Set<string>()
  private noteHistory = new NoteHistory()
  private isAnyMissing = false
  /** The ids of notes that could not be had. They may still be found. */
  private readonly lost = new Set<string>()
  /** There are notes to merge once the service has numbered what was done to their region. */
  private awaitsNumbers = false
  /** When to do what its author should have done, by the id of the present notes. */
  private dueTimes = new Map<string, number>()

  constructor(loader: ResourceLoaderService, notes: DownloadKind<NoteData> & UploadKind<NoteData>) {
    this.loader = loader
    this.notes = notes
  }

  async init(store: BaseStore): Promise<void> {
    this.store = store
    this.subscription = store.rootStateStream.subscribe((root) => this.follow(root))
  }

  async dispose(): Promise<void> {
    this.subscription?.unsubscribe()
    clearTimeout(this.timer)
  }

  /** What somebody has written stays in sight, however many write over it at the same moment. */
  process(before: RootState, after: RootState): RootState {
    const project = committedProject(after)
    const isSame =
      project === committedProject(before) &&
      after.get(HistoryState) === before.get(HistoryState) &&
      after.get(ResourcesState) === before.get(ResourcesState)
    if (isSame) return after
    const shown = findShown(this.noteHistory.follow(after), new KnownNotes(after, this.lost))
    const merged = showNotes(project, shown)
    if (merged === project) return after
    const committed = commit(ProjectState.projectLens.set(after, merged))
    const { project: visible } = after.get(ProjectState)
    // What is only previewed stays in sight.
    return visible === project ? committed : ProjectState.projectLens.set(committed, visible)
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
        this.followSwitches(entry, new KnownNotes(root, this.lost))
        this.sendBases(entry)
      }
      const latest = history.entries.last
      const isOfOthers = latest !== undefined && !this.own.has(latest.id)
      const hasNumbers = this.awaitsNumbers && history.lastSequenceNumber > earlier.lastSequenceNumber
      if (isOfOthers || hasNumbers || history.rewinds !== earlier.rewinds) this.checkSoon(gathering)
    }
    if (resources !== hadResources && (this.isAnyMissing || this.lost.size > 0)) this.checkSoon(gathering)
  }

  private startAnew(projectId: string): void {
    this.loader.setPendingDownloads(this.notes, projectId, [])
    this.projectId = projectId
    this.history = HistoryState.empty
    this.own.clear()
    this.noteHistory = new NoteHistory()
    this.isAnyMissing = false
    this.lost.clear()
    this.awaitsNumbers = false
    this.dueTimes.clear()
  }

  private checkSoon(delay: number): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.check(), delay)
  }

  private check(): void {
    this.awaitsNumbers = false
    const root = this.store.rootStateStream.value
    const notes = new KnownNotes(root, this.lost)
    const mends = this.findMends(root, notes)
    this.isAnyMissing = notes.missing.size > 0
    this.loader.setPendingDownloads(this.notes, this.projectId, [...notes.missing.values()])
    this.sendDue(mends)
  }

  private findMends(root: RootState, notes: KnownNotes): readonly Mend[] {
    // What was judged without them is judged anew.
    if ([...this.lost].some((id) => this.resources.getResource(NoteData, id)?.isLoaded)) {
      this.lost.clear()
      this.noteHistory = new NoteHistory()
    }
    const history = this.noteHistory.follow(root)
    const overwritten = this.takeComplete(findOverwritten(root, history, notes))
    const strays = this.takeComplete(findStrayNotes(root, history, notes))
    return [
      ...overwritten.map((found) => ({ ...found, edit: restore(found) })),
      ...strays.flatMap((stray) => this.collect(stray, committedProject(root), notes) ?? []),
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
  private collect(stray: StrayNotes, project: Project, notes: KnownNotes): Mend | undefined {
    const { region, track, latest: present, entryId } = stray
    const place = { trackId: track.id, regionId: region.id }
    const heirs = findHeirs(project, stray)
    const [from, to, ...belated] = notes.load([stray.from, stray.to, ...stray.belated], place) ?? []
    const waiting = heirs.filter(({ noteData }) => noteData.isLoading)
    for (const { noteData } of waiting) notes.missing.set(noteData.id, noteData)
    if (waiting.length > 0) return undefined
    // A note that seems to be there would go when its region is put right.
    if (heirs.some((heir) => this.isWrong(heir, notes))) {
      this.awaitsNumbers = true
      return undefined
    }
    // Of content that is lost nothing can be kept.
    if (!from?.isLoaded || !to?.isLoaded) return undefined
    const loaded = { ...stray, from: addBelated(from, belated), to }
    return { present, entryId, edit: bringBack({ ...loaded, to: keepUnlessErased(loaded, notes) }) }
  }

  /** Whether others have written over notes there. */
  private isWrong({ id, noteData }: NoteRegion, notes: KnownNotes): boolean {
    const edits = this.noteHistory.edits.get(id) ?? []
    return edits.at(-1)?.after.id === noteData.id && follow(edits, notes)?.id !== noteData.id
  }

  /** Later edits still have the notes that an undo should take away, and lack those that a redo brings back. */
  private followSwitches(entry: JournalEntry, notes: KnownNotes): void {
    for (const { journalEntryId, enabled } of findSwitches([entry])) {
      const switched = this.history.entries.findLast(({ id }) => id === journalEntryId)
      for (const { base, data, ...place } of findNoteChanges(switched?.ops ?? [])) {
        const before = notes.find(base ?? data, place)
        const after = notes.find(data, place)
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

  /** What somebody has seen merged, and changed, may never have been a region's. Others need it all the same. */
  private sendBases({ ops }: JournalEntry): void {
    const bases = collect(findNoteChanges(ops), ({ base }) =>
      base?.isDirty && isUuidOfText(base.id) ? base : undefined,
    )
    if (bases.length > 0) this.loader.setPendingUploads(this.notes, this.projectId, bases)
  }

  private send(command: Command): void {
    void ignored(this.store.perform(command, 'persist'))
  }
}

/** Lets regions show these notes, and all others their own. */
function showNotes(project: Project, shown: ReturnType<typeof findShown>): Project {
  const tracks = project.tracks.mapValues((track) =>
    track.updateRegions(
      collect(track.noteRegions.values, (region) => {
        const { id, noteData } = region
        const found = shown.get(id)
        const isShown = found?.presentId === noteData.id
        if (noteData.shown.id === (isShown ? found.shown.id : noteData.id)) return undefined
        // Notes that are still to come have others in their place anyway.
        if (!isShown && noteData.isLoading) return undefined
        return region.set({ noteData: isShown ? noteData.show(found.shown) : noteData.own })
      }),
    ),
  )
  return tracks === project.tracks ? project : project.copy({ tracks })
}

const restore = ({ place, present: { id }, wanted }: Overwritten): Command =>
  changeNotes(place, (present) => (present.id === id ? wanted : present))

const changeNotes = (place: RegionRef, change: (present: NoteData) => NoteData): Command =>
  program(function* () {
    const present = notesOf(yield* new GetProject(), place)?.own
    const data = present && change(present)
    if (data && data !== present) {
      yield* new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: false })
    }
  })
