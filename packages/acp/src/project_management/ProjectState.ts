/*
 * Gives the project its place in the root state, with a lens through which interpreters read and
 * replace it without handling the wrapper.
 */
import type { Lens } from '@quavella/freedux/Lens'
import type { RootState } from '@quavella/freedux/RootState'
import { UndoableSubState } from '@quavella/freedux/SubState'
import { Project } from '@quavella/qproject/project/Project'
import { data } from '@quavella/qutils/data'

/** The open project: the one part of the state that can be undone. */
export class ProjectState extends data<{ project: Project }>(UndoableSubState) {
  static readonly empty = new ProjectState({ project: Project.empty })

  static readonly projectLens: Lens<RootState, Project> = {
    get: (root) => root.get(ProjectState).project,
    // Setting the same project object gives back the same root, so no new state is made.
    set: (root, project) =>
      root.get(ProjectState).project === project
        ? root
        : root.set(ProjectState, new ProjectState({ project })),
  }
}
