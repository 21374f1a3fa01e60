import { ValueCommand } from '@quavella/freedux/Command'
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

/** The service does not take edits of a project. */
export interface SaveFailure extends ProjectFailure {
  /**
   * What becomes of them. "waiting": they are kept, and offered again and again. "refused": one will never be
   * taken, so it was taken back here too; it still lies on the device. "dropped": the project has been deleted.
   */
  readonly edits: 'waiting' | 'refused' | 'dropped'
}

export class SyncState extends data<{
  /** Why the project that was to be opened last is not open. Performing `LoadProject` again tries again. */
  loadFailure?: ProjectFailure | undefined
  /** The latest trouble with saving. That of waiting edits ends with it; the others stay until the user knows. */
  saveFailure?: SaveFailure | undefined
  /** The ids of the users who have the open project before them, this one too once others are there. */
  presentUserIds: ReadonlySet<string>
}>(SubState) {
  static readonly empty = new SyncState({ presentUserIds: new Set() })
}

export class SetPresentUserIds extends ValueCommand<ReadonlySet<string>> {}

export class SetLoadFailure extends ValueCommand<ProjectFailure> {}

/** None when the user has been told. */
export class SetSaveFailure extends ValueCommand<SaveFailure | undefined> {}

/** The service takes the edits of this project again. */
export class EndSaveFailure extends ValueCommand<string> {}

export const syncInterpreter = new Interpreter(RootState.lens(SyncState))
  .on(SetLoadFailure, ({ value: loadFailure }, run) =>
    run.modifySlice((state) => state.copy({ loadFailure })),
  )
  .on(SetPresentUserIds, ({ value: presentUserIds }, run) =>
    run.modifySlice((state) => state.copy({ presentUserIds })),
  )
  .on(SetSaveFailure, ({ value: saveFailure }, run) =>
    run.modifySlice((state) => {
      // The user must hear of what is lost, whatever only waits since.
      const isUntold = state.saveFailure !== undefined && state.saveFailure.edits !== 'waiting'
      return isUntold && saveFailure?.edits === 'waiting' ? state : state.copy({ saveFailure })
    }),
  )
  .on(EndSaveFailure, ({ value: projectId }, run) =>
    run.modifySlice((state) => {
      const { saveFailure: failure } = state
      const isOver = failure?.projectId === projectId && failure.edits === 'waiting'
      return isOver ? state.copy({ saveFailure: undefined }) : state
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
