import { Command, ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import type { Invariant } from '@quavella/freedux/Invariant'
import { RootState } from '@quavella/freedux/RootState'
import { SubState } from '@quavella/freedux/SubState'
import { AccessDeniedException } from '@quavella/qapirequest/ApiException'
import type { Project } from '@quavella/qproject/project/Project'
import { data } from '@quavella/qutils/data'
import { HistorySnapshots, HistoryState } from '../history/HistoryState.ts'
import { commit } from '../history/historyCommands.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import { UserState } from '../user/UserState.ts'

interface ProjectFailure {
  readonly projectId: string
  readonly error: unknown
}

interface LoadFailure extends ProjectFailure {
  /** Nobody answers. The project is asked for again and again, and opens as soon as it comes. */
  readonly isWaiting?: boolean
}

/** The service does not take edits of a project. */
export interface SaveFailure extends ProjectFailure {
  /**
   * What becomes of them. "waiting": they are kept, and offered again and again. "refused": one will never be
   * taken, so it was taken back here too; it still lies on the device. "dropped": the project is gone.
   */
  readonly edits: 'waiting' | 'refused' | 'dropped'
}

/** Whether the project is still there for others: its user has left it, perhaps on another device. */
export const isLeft = ({ edits, error }: SaveFailure): boolean =>
  edits === 'dropped' && error instanceof AccessDeniedException

export class SyncState extends data<{
  /** Why the project that was to be opened last is not open. Performing `LoadProject` again tries again. */
  loadFailure?: LoadFailure | undefined
  /** The latest trouble with saving. That of waiting edits ends with it; the others stay until the user knows. */
  saveFailure?: SaveFailure | undefined
  /** The ids of the users who have the open project before them, this one too once others are there. */
  presentUserIds: ReadonlySet<string>
  /** The live connection is lost: who is there now is not known, and nobody sees this user. */
  isCutOff: boolean
}>(SubState) {
  static readonly empty = new SyncState({ presentUserIds: new Set(), isCutOff: false })
}

export class SetPresentUserIds extends ValueCommand<ReadonlySet<string>> {}
export class SetCutOff extends ValueCommand<boolean> {}

export class SetLoadFailure extends ValueCommand<LoadFailure> {}

/** Asks at once for the project that has been waited for. */
export class AskAgain extends Command {}

/** None when the user has been told. */
export class SetSaveFailure extends ValueCommand<SaveFailure | undefined> {}

/** The service takes the edits of this project again. */
export class EndSaveFailure extends ValueCommand<string> {}

export const syncInterpreter = new Interpreter(RootState.lens(SyncState))
  .on(SetLoadFailure, ({ value: loadFailure }, run) =>
    run.modifySlice((state) => state.copy({ loadFailure })),
  )
  .on(AskAgain, (_, run) =>
    run.modifySlice((state) => {
      const { loadFailure } = state
      return loadFailure?.isWaiting ? state.copy({ loadFailure: { ...loadFailure } }) : state
    }),
  )
  .on(SetPresentUserIds, ({ value: presentUserIds }, run) =>
    run.modifySlice((state) => state.copy({ presentUserIds })),
  )
  .on(SetCutOff, ({ value: isCutOff }, run) => run.modifySlice((state) => state.copy({ isCutOff })))
  .on(SetSaveFailure, ({ value: saveFailure }, run) =>
    run.modifySlice((state) => {
      // The user must hear of what is lost, whatever only waits since.
      const { saveFailure: known } = state
      const isUntold = known !== undefined && known.edits !== 'waiting'
      if (isUntold && saveFailure?.edits === 'waiting') return state
      // Whoever looks for edits and whoever sends them both find out.
      const isSameLoss = known?.edits === 'dropped' && saveFailure?.edits === 'dropped'
      return isSameLoss && known.projectId === saveFailure.projectId ? state : state.copy({ saveFailure })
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
    return state.loadFailure && isOver(state.loadFailure, after.get(ProjectState).project)
      ? after.set(SyncState, state.copy({ loadFailure: undefined }))
      : after
  },
}

const isOver = ({ projectId, isWaiting = false }: LoadFailure, { id, version }: Project): boolean =>
  isWaiting ? id !== projectId || version > 0 : id !== ''
