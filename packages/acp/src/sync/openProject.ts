import { type Command, program } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { CommitState, GetRootState } from '@quavella/freedux/meta_commands'
import { Project } from '@quavella/qproject/project/Project'
import { encodeJson, type JsonObject } from '@quavella/qutils/json'
import { LongList } from '@quavella/qutils/LongList'
import { HistorySnapshots, HistoryState } from '../history/HistoryState.ts'
import { replay } from '../history/replay.ts'
import { SetProject } from '../project_management/commands/projectCommands.ts'
import { SetProjectData } from '../project_management/commands/SetProjectData.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import { SetLoadFailure } from './SyncState.ts'
import { asUnsentEntry, ForgetSent } from './sendAgain.ts'

/** A project as the service has it. */
export interface LoadedProject {
  readonly id: string
  readonly title: string
  readonly version: number
  readonly dataFormat: number
  readonly privateDownloadAllowed: boolean
  /** The stored project at some number of the journal, and all entries after it. */
  readonly snapshot: JsonObject | undefined
  readonly entries: readonly JournalEntry[]
  readonly lastSequenceNumber: number
  /** The service lacks some of what it had before: whoever still has that sends it again. */
  readonly isRestored?: boolean
}

/**
 * Gives the open project its content. What the user has done to it meanwhile comes on top, and can still be
 * undone. Another project than the open one is left alone. Perform it at the level "transient".
 */
export const openProject = (loaded: LoadedProject): Command<void> =>
  program(function* () {
    const { id, title, version, dataFormat, privateDownloadAllowed, snapshot } = loaded
    const root = yield* new GetRootState()
    if (root.get(ProjectState).project.id !== id) return
    yield* new SetProject(Project.empty.copy({ id, title, version, privateDownloadAllowed }))
    if (snapshot) {
      yield* new SetProjectData({ projectId: id, projectData: encodeJson(snapshot), dataFormat })
    }
    const history = root.get(HistoryState)
    const arrived = new Set(loaded.entries.map((entry) => entry.id))
    if (loaded.isRestored) yield* new ForgetSent()
    const numbered = loaded.isRestored ? history.entries.slice().filter((entry) => entry.sequenceNumber) : []
    const unacknowledged = [...numbered.map(asUnsentEntry), ...history.unacknowledged].filter(
      (entry) => !arrived.has(entry.id),
    )
    const merged = history.copy({
      entries: LongList.of([...loaded.entries, ...unacknowledged]),
      unacknowledged,
      lastSequenceNumber: loaded.lastSequenceNumber,
      rewinds: history.rewinds + 1,
      openedAt: Date.now(),
    })
    yield* replay(merged, HistorySnapshots.empty, 0)
  })

/** Closes a project that could not be loaded, so that nobody edits an empty one in its place. */
export const failToOpen = (projectId: string, error: unknown): Command<void> =>
  program(function* () {
    const root = yield* new GetRootState()
    if (root.get(ProjectState).project.id !== projectId) return
    yield* new SetProject(Project.empty)
    yield* new CommitState()
    yield* new SetLoadFailure({ projectId, error })
  })
