import { Command, ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import type { Invariant } from '@quavella/freedux/Invariant'
import { RootState } from '@quavella/freedux/RootState'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import { HistorySnapshots, HistoryState } from '../history/HistoryState.ts'
import { commit } from '../history/historyCommands.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import { UserState } from '../user/UserState.ts'

interface ProjectFailure {
  readonly projectId: string
  readonly error: unknown
}

export class SyncState extends data<{
  /** Why the project that was to be opened last is not open. Performing `LoadProject` again tries again. */
  loadFailure?: ProjectFailure | undefined
  /** Why the service does not take the user's edits of a project. They are kept, and offered again and again. */
  saveFailure?: ProjectFailure | undefined
}>(SubState) {
  static readonly empty = new SyncState({})
}

export class SetLoadFailure extends ValueCommand<ProjectFailure> {}

/** Without an error the project's edits are taken again. */
export class SetSaveFailure extends Command {
  readonly projectId: string
  readonly error: unknown

  constructor(projectId: string, error: unknown) {
    super()
    this.projectId = projectId
    this.error = error
  }
}

export const syncInterpreter = new Interpreter(RootState.lens(SyncState))
  .on(SetLoadFailure, ({ value: loadFailure }, run) =>
    run.modifySlice((state) => state.copy({ loadFailure })),
  )
  .on(SetSaveFailure, ({ projectId, error }, run) =>
    run.modifySlice((state) => {
      if (error !== undefined) return state.copy({ saveFailure: { projectId, error } })
      return state.saveFailure?.projectId === projectId ? state.copy({ saveFailure: undefined }) : state
    }),
  )

export const syncInvariant: Invariant = {
  process(before, after) {
    const [previous, user] = [before, after].map((root) => root.get(UserState).user?.id)
    // A project is open for the user who opened it, with that user's edits to undo.
    if (previous !== undefined && user !== previous) {
      const nothing = [ProjectState.empty, HistoryState.empty, HistorySnapshots.empty, SyncState.empty]
      return commit(after.setAll(nothing))
    }
    const state = after.get(SyncState)
    const isOpening = after.get(ProjectState).project.id !== ''
    return isOpening && state.loadFailure
      ? after.set(SyncState, state.copy({ loadFailure: undefined }))
      : after
  },
}
