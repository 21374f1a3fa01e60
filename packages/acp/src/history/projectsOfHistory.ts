import type { RootState } from '@quavella/freedux/RootState'
import type { Project } from '@quavella/qproject/project/Project'
import { ProjectState } from '../project_management/ProjectState.ts'
import { HistorySnapshots, LastCommittedUndoableState } from './HistoryState.ts'

/** The project without what is only previewed. */
export function committedProject(root: RootState): Project {
  const { states } = root.get(LastCommittedUndoableState)
  const committed = states.find((state) => state instanceof ProjectState) ?? root.get(ProjectState)
  return committed.project
}

/** The project as the history has it before its entry with this index; after the last one it is the present one. */
export function projectBefore(root: RootState, index: number): Project {
  const { before } = root.get(HistorySnapshots)
  const state = before[index]?.find((state) => state instanceof ProjectState)
  return state?.project ?? committedProject(root)
}
