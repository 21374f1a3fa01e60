import { lacksPlaces } from '@quavella/acp/history/additions'
import { findSwitches } from '@quavella/acp/history/historyCommands'
import { awaitsMerge } from '@quavella/acp/note_merging/awaitsMerge'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { writeProject } from '@quavella/acp/project_management/stored/writeProject'
import type { Project } from '@quavella/qproject/project/Project'
import { encodeJson } from '@quavella/qutils/json'
import type { Database } from '../storage/Database.ts'
import { Journal } from './Journal.ts'
import { nameContent } from './nameContent.ts'
import { readEntry, replayHistory } from './replayJournal.ts'
import { Snapshots } from './Snapshots.ts'

/** Entries after which one more snapshot is taken on the way: memory holds the project as it was before each of them. */
const longestWay = 20_000

/** Keeps the project as the latest entry of its journal left it, unless that has been done. */
export async function takeSnapshot(database: Database, projectId: string) {
  const journal = new Journal(database)
  const snapshots = new Snapshots(database)
  const last = journal.highestNumber(projectId)
  let number = snapshots.newest(projectId, 1, last)?.number ?? 0
  while (number < last) {
    number = Math.min(number + longestWay, last)
    const { snapshot, entries } = findStart(journal, snapshots, projectId, number)
    const root = await replayHistory(projectId, snapshot?.data, entries)
    const { project } = root.get(ProjectState)
    const stored = isBlank(project)
      ? null
      : encodeJson(nameContent(database, projectId, writeProject(project)))
    snapshots.keep(projectId, number, stored, awaitsMerge(root))
  }
}

/** Once stored, a project has a tempo of its own, and no longer takes that of its first loop. */
const isBlank = (project: Project): boolean => project.tracks.size === 0 && project.isBpmDefault

/** The newest snapshot of which later entries neither undo nor bring back anything, with all they need, and these entries. */
function findStart(journal: Journal, snapshots: Snapshots, projectId: string, last: number) {
  for (let limit = last; ; ) {
    const snapshot = snapshots.newestToOpen(projectId, limit)
    const { number = 0 } = snapshot ?? {}
    const entries = Array.from(journal.read(projectId, number + 1, last), readEntry)
    const switched = findSwitches(entries).map(
      ({ journalEntryId }) => journal.find(projectId, journalEntryId)?.number ?? last,
    )
    const earliest = Math.min(...switched, last)
    const isWhole = !snapshot || !lacksPlaces(JSON.parse(snapshot.data), entries)
    if (earliest > number && isWhole) return { snapshot, entries }
    limit = Math.min(earliest, number) - 1
  }
}
