import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Logger } from '@quavella/qlogger/Logger'
import { LongList } from '@quavella/qutils/LongList'
import { DefaultJournalApi } from '@quavella/qv_api_client/journals/DefaultJournalApi'
import { DefaultSnapshotApi } from '@quavella/qv_api_client/journals/DefaultSnapshotApi'
import type { JournalEntryDto } from '@quavella/qv_api_client/journals/JournalEntryDto'
import type { JournalEntrySerializer } from '@quavella/qv_api_client/journals/JournalEntrySerializer'
import { ProjectApi } from '@quavella/qv_api_client/projects/ProjectApi'
import { addsRegion, findGoneRegions, lacksTracks } from '../history/additions.ts'
import { findDisabled } from '../history/fates.ts'
import { findSwitches } from '../history/historyCommands.ts'
import { findBases, findNoteChanges } from '../project_management/noteEdits.ts'
import type { LoadedProject } from './openProject.ts'

const logger = new Logger('ProjectJournal', { scope: 'ACP' })

/** What the service keeps of projects, as the history takes it. */
export class ProjectJournal {
  readonly journalApi: DefaultJournalApi
  private readonly projectApi: ProjectApi
  private readonly snapshotApi: DefaultSnapshotApi
  private readonly serializer: JournalEntrySerializer

  constructor(client: HttpClient, serializer: JournalEntrySerializer) {
    this.journalApi = new DefaultJournalApi(client)
    this.projectApi = new ProjectApi(client)
    this.snapshotApi = new DefaultSnapshotApi(client)
    this.serializer = serializer
  }

  /**
   * The project from its latest snapshot that no later entry reaches behind. `getOwn` gives what the user has done:
   * it will be played on top, or may be undone. The service may have some of it already. The rest is looked for once
   * `settled` completes; a service that can't be reached fails at once.
   */
  async load(
    id: string,
    getOwn: () => readonly JournalEntry[],
    settled = Promise.resolve(),
  ): Promise<LoadedProject> {
    const [project, last = 0] = await Promise.all([
      this.projectApi.getProject1(id),
      settled.then(() => this.journalApi.getMaxSequenceNumber(id)),
    ])
    return {
      id,
      title: project.title ?? '',
      version: project.version ?? 0,
      dataFormat: project.dataFormat ?? 3,
      privateDownloadAllowed: project.privateDownloadAllowed,
      lastSequenceNumber: last,
      ...(await this.findStart(id, last, getOwn)),
    }
  }

  private async findStart(
    id: string,
    last: number,
    getOwn: () => readonly JournalEntry[],
    limit = Math.max(last, 1),
  ): Promise<Pick<LoadedProject, 'snapshot' | 'entries'>> {
    const found = limit > 0 ? await this.snapshotApi.getLatestSnapshotData(id, limit) : undefined
    if (!found) return { snapshot: undefined, entries: await this.fetchEntries(id, 1, last) }
    const { data: snapshot, sequenceNo: number = limit } = found
    const entries = await this.fetchEntries(id, number + 1, last)
    const unknown = new Set([...findUnknownTargets(entries), ...getOwn().map((entry) => entry.id)])
    for (const entry of entries) unknown.delete(entry.id)
    const goneRegions = findGoneRegions(snapshot, [...entries, ...getOwn()])
    const startHere = () =>
      lacksTracks(snapshot, [...entries, ...getOwn()])
        ? this.findStart(id, last, getOwn, number - 1)
        : { snapshot, entries }
    if (unknown.size + goneRegions.size === 0) return startHere()
    // Something in the snapshot may have been undone since, or brought back, or would be played twice. Or somebody has
    // removed or undone a region into which others were writing: their notes have to find their way back.
    const before = await this.fetchEntries(id, 1, number)
    const undone = findDisabled(LongList.of(before))
    const earliest = before.findIndex(
      (entry) =>
        unknown.has(entry.id) ||
        (undone.has(entry.id) ? addsAny(entry, goneRegions) : removesAny(entry, goneRegions)),
    )
    return earliest === -1 ? startHere() : this.findStart(id, last, getOwn, earliest)
  }

  /** The entries with these numbers, in order. */
  async fetchEntries(projectId: string, first: number, last: number): Promise<JournalEntry[]> {
    if (first > last) return []
    const found = await this.journalApi.getAllJournalEntriesUpToSequenceNo(projectId, first, last)
    return found.toSorted((a, b) => a.sequenceNo - b.sequenceNo).map((dto) => this.read(dto))
  }

  /** An entry that this version cannot read keeps its number and does nothing; the journal itself stays whole. */
  read(dto: JournalEntryDto): JournalEntry {
    try {
      return this.serializer.fromDto(dto)
    } catch (error) {
      logger.error(`Entry ${dto.sequenceNo} of project ${dto.projectId} is passed over`, error)
      return new JournalEntry({
        id: dto.clientUuid,
        originator: Originator.empty,
        name: dto.name,
        ops: [],
        sequenceNumber: dto.sequenceNo,
        locallyCreated: dto.createdAt,
      })
    }
  }
}

const addsAny = ({ ops }: JournalEntry, regionIds: ReadonlySet<string>): boolean =>
  ops.some((op) => addsRegion(op) && regionIds.has(op.regionId))

/**
 * Whoever removes a region of notes names these without giving it others. So does whoever tells where they are kept: to
 * begin there only takes longer.
 */
function removesAny({ ops }: JournalEntry, regionIds: ReadonlySet<string>): boolean {
  if (regionIds.size === 0) return false
  const changed = new Set(Array.from(findNoteChanges(ops), ({ regionId }) => regionId))
  return findBases(ops).some(({ regionId }) => regionIds.has(regionId) && !changed.has(regionId))
}

/** The ids of entries that these undo or bring back without holding them. */
export function findUnknownTargets(entries: readonly JournalEntry[]): ReadonlySet<string> {
  const targets = new Set(findSwitches(entries).map(({ journalEntryId }) => journalEntryId))
  for (const { id } of entries) targets.delete(id)
  return targets
}
