/*
 * Decides the next root state after a command has been performed. The undoable sub-states that the
 * command leaves are compared with those of the last commit, and the outcome is shown uncommitted,
 * committed, or committed and recorded. Recording adds a journal entry together with a snapshot of
 * the committed state before it, and updates the undo and redo stacks. When the new entry changes
 * what becomes of earlier ones, or switches entries, the history is then played again through the
 * interpreter.
 */
import type { CombinedInterpreter } from '@quavella/freedux/CombinedInterpreter'
import type { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import type { Command } from '@quavella/freedux/Command'
import { CommandResult } from '@quavella/freedux/CommandResult'
import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import type { RootState } from '@quavella/freedux/RootState'
import type {
  PerformedCommand,
  PersistLevel,
  ProcessedCommand,
  StoreHistoryManager,
} from '@quavella/freedux/StoreHistoryManager'
import { UndoableSubState } from '@quavella/freedux/SubState'
import { equals } from '@quavella/qutils/equals'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { nameBases } from '../project_management/noteEdits.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import { UserState } from '../user/UserState.ts'
import { findChange } from './fates.ts'
import { HistorySnapshots, HistoryState, LastCommittedUndoableState } from './HistoryState.ts'
import { commit, findSwitches, SetHistoryFreeze, type SetJournalEntryEnabled } from './historyCommands.ts'
import { committedProject } from './projectsOfHistory.ts'
import { replay } from './replay.ts'

/** Decides what becomes of each performed command: a preview, a commit, a journal entry, an undo. */
export class HistoryManager implements StoreHistoryManager {
  private readonly interpreter: CombinedInterpreter
  private readonly marshaller: CombinedMarshaller

  constructor(interpreter: CombinedInterpreter, marshaller: CombinedMarshaller) {
    this.interpreter = interpreter
    this.marshaller = marshaller
  }

  /**
   * Lays the committed undoable sub-states over the given root; the others, the history among
   * them, keep their present values.
   */
  getLastCommittedState(root: RootState): RootState {
    return root.setAll(root.get(LastCommittedUndoableState).states)
  }

  /**
   * True only for persisted, marshallable work during a freeze. A freeze at 0 counts too, since
   * the check is against undefined. One SetHistoryFreeze exempts its whole batch; otherwise a
   * persisted command that changes the freeze would be held by it.
   */
  storeFrozen(
    root: RootState,
    commands: readonly Command<unknown>[],
    hasMarshallable: boolean,
    persistLevel: PersistLevel,
  ): boolean {
    return (
      hasMarshallable &&
      persistLevel === 'persist' &&
      root.get(HistoryState).freezePoint !== undefined &&
      !commands.some((command) => command instanceof SetHistoryFreeze)
    )
  }

  async processCommands(performed: PerformedCommand): Promise<ProcessedCommand> {
    const { current, persistLevel, marshallable } = performed
    // This comes first, so that an entry recorded below goes into the emptied history when the
    // command has opened another project.
    const after = startAnew(current, performed.after)
    const committed = this.getLastCommittedState(current).getSubStates(UndoableSubState)
    const isChanged = !equals(committed, after.getSubStates(UndoableSubState))
    // An edit that is only previewed stays visible until a command changes the same state.
    const visible = isChanged ? after : after.setAll(current.getSubStates(UndoableSubState))
    // Nothing is journaled on this path, and at the level "transient" nothing is committed here
    // either. A command may still have rewound the history itself, as AcknowledgeEntries does,
    // which shows in a higher count of rewinds.
    if (persistLevel === 'transient' || marshallable.length === 0) {
      return {
        state: persistLevel !== 'transient' && isChanged ? commit(visible) : visible,
        result: CommandResult.EMPTY,
        isHistoryOperation: after.get(HistoryState).rewinds > current.get(HistoryState).rewinds,
      }
    }

    // What the others could not read must not happen here either.
    this.marshaller.proofread(marshallable)
    // The committed state from before the command is handed on as the snapshot for the new entry;
    // replaying from that entry needs it.
    const recorded = record(isChanged ? commit(visible) : visible, committed, performed)
    const history = recorded.get(HistoryState)
    const { entries } = visible.get(HistoryState)
    // Only the end of the list is new, so the search starts at the old length. With ten entries,
    // an undo of the one at index 3 gives 3; an edit that affects no earlier entry gives 10.
    const from = findChange(entries, history.entries, entries.length)
    // Also what somebody puts on a track may change what has become of earlier edits.
    if (from === entries.length && findSwitches(history.entries.slice(from)).length === 0)
      return { state: recorded, result: CommandResult.EMPTY, isHistoryOperation: false }
    // A switch that alters nothing comes here as well, with the new entry's own index as the place
    // to play from.
    const played = replay(history, recorded.get(HistorySnapshots), from)
    const { state, result } = await this.interpreter.transitionState(played, recorded, performed.context)
    return { state, result, isHistoryOperation: true }
  }
}

/** Another project has a history of its own. */
const startAnew = (current: RootState, after: RootState): RootState =>
  after.get(ProjectState).project.id === current.get(ProjectState).project.id
    ? after
    : after.setAll([HistoryState.empty, HistorySnapshots.empty])

/** The state with the performed commands as the latest entry of its history. */
function record(
  state: RootState,
  committed: readonly UndoableSubState[],
  { marshallable: ops, undoName, persistLevel }: PerformedCommand,
): RootState {
  const { user } = state.get(UserState)
  // Without a name it is the app's own work, which may concern this device alone.
  const isShared = undoName !== '' || persistLevel === 'persist'
  // Undefined when the committed states hold no project, as before the first commit; the commands
  // are then recorded unaltered.
  const before = committed.find((each) => each instanceof ProjectState)
  // The id is what AcknowledgeEntries later recognises the entry by, when it fills in the sequence
  // number that is left open here.
  const entry = new JournalEntry({
    id: createUuid(),
    originator: new Originator({ userId: user?.id, name: user?.fullName }),
    name: undoName,
    ops: isShared && before ? nameBases(ops, before.project, committedProject(state), undoName !== '') : ops,
    sequenceNumber: undefined,
    locallyCreated: new Date(),
  })
  // Entries and snapshots must grow together, one for one, because a snapshot belongs to the entry
  // with the same index.
  const history = state.get(HistoryState)
  return state.setAll([
    history.copy({
      entries: history.entries.endWith([entry]),
      unacknowledged: isShared ? [...history.unacknowledged, entry] : history.unacknowledged,
      ...changeStacks(history, entry),
    }),
    new HistorySnapshots({ before: state.get(HistorySnapshots).before.endWith([committed]) }),
  ])
}

/**
 * Switches are looked for before the name, so an undo with a name moves the entry it concerns and
 * doesn't become undoable itself. A named edit empties the redo stack; an unnamed one leaves both
 * stacks alone.
 */
function changeStacks(history: HistoryState, entry: JournalEntry): Partial<UndoStacks> {
  const switches = findSwitches([entry])
  if (switches.length > 0) return switchStacks(history, switches)
  return entry.name ? { undoStack: [entry, ...history.undoStack], redoStack: [] } : {}
}

type UndoStacks = Pick<HistoryState, 'undoStack' | 'redoStack'>

/** What can be undone and redone once these entries are undone or brought back. */
export function switchStacks(
  { undoStack, redoStack }: UndoStacks,
  switches: readonly SetJournalEntryEnabled[],
): UndoStacks {
  // With undoStack [c, b, a] and an empty redoStack, disabling c gives [b, a] and [c]; enabling it
  // again restores the first state. An id that the source stack doesn't hold is skipped, so
  // disabling c twice moves it once.
  let stacks = { undoStack, redoStack }
  for (const { journalEntryId, enabled } of switches) {
    const [from, to] = enabled ? (['redoStack', 'undoStack'] as const) : (['undoStack', 'redoStack'] as const)
    const moved = stacks[from].find(({ id }) => id === journalEntryId)
    if (!moved) continue
    stacks = {
      ...stacks,
      [from]: stacks[from].filter((other) => other !== moved),
      [to]: [moved, ...stacks[to]],
    }
  }
  return stacks
}
