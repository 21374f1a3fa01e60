import type { RootState } from '@quavella/freedux/RootState'
import type { Project } from '@quavella/qproject/project/Project'
import { ProjectState } from '../project_management/ProjectState.ts'
import { findFates } from './fates.ts'
import { HistorySnapshots, HistoryState, LastCommittedUndoableState } from './HistoryState.ts'

/** The project without what is only previewed. */
export function committedProject(root: RootState): Project {
  const { states } = root.get(LastCommittedUndoableState)
  const committed = states.find((state) => state instanceof ProjectState) ?? root.get(ProjectState)
  return committed.project
}

/** The project as the history has it before its entry with this index; after the last one it is the present one. */
export function projectBefore(root: RootState, index: number): Project {
  const { before } = root.get(HistorySnapshots)
  const state = before.get(index)?.find((state) => state instanceof ProjectState)
  return state?.project ?? committedProject(root)
}

/** What the region has held since the song was opened, one after the other, as the history has it by now. */
export function contentIdsOf(root: RootState, regionId: string): readonly string[] {
  const { entries } = root.get(HistoryState)
  const projects = [...Array.from(entries, (_, index) => projectBefore(root, index)), committedProject(root)]
  const ids = projects.flatMap((project) => project.maybeGetRegion(regionId)?.data.id ?? [])
  return ids.filter((id, index) => id !== ids[index - 1])
}

/** Whether the song has had a region with this id since it was opened: somebody may undo that it went. */
export const hadRegion = (root: RootState, regionId: string): boolean =>
  findFates(root.get(HistoryState).entries).hasMade(regionId) ||
  projectBefore(root, 0).maybeGetRegion(regionId) !== undefined
