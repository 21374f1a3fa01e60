/*
 * Rebuilds the state of a project by running journal entries through the app's own command
 * interpreter. Stored rows first become journal entries with readable commands; these are played
 * on a blank state, or on a stored project when there is one, and the result is either the whole
 * state or just its project. The interpreter, the marshaller and the blank state come from one
 * list of slices and serve all replays.
 */
import { CoreSlice } from '@quavella/acp/core/CoreSlice'
import { FxRegistrySlice } from '@quavella/acp/fx_registry/FxRegistrySlice'
import { HistorySlice } from '@quavella/acp/history/HistorySlice'
import { HistorySnapshots, HistoryState } from '@quavella/acp/history/HistoryState'
import { replay } from '@quavella/acp/history/replay'
import { SoftwareInstrumentRegistrySlice } from '@quavella/acp/instrument_registry/SoftwareInstrumentRegistrySlice'
import { SetProjectData } from '@quavella/acp/project_management/commands/SetProjectData'
import { ProjectManagementSlice } from '@quavella/acp/project_management/ProjectManagementSlice'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { CombinedInterpreter } from '@quavella/freedux/CombinedInterpreter'
import { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import { type Command, program } from '@quavella/freedux/Command'
import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import { RootState } from '@quavella/freedux/RootState'
import type { Project } from '@quavella/qproject/project/Project'
import { LongList } from '@quavella/qutils/LongList'
import type { StoredEntry } from './Journal.ts'

/**
 * A slice added here brings its commands, their handling and its part of the state together.
 * Replaying needs all three to match.
 */
const slices = [
  new ProjectManagementSlice(),
  new HistorySlice(),
  new CoreSlice(),
  new FxRegistrySlice(),
  new SoftwareInstrumentRegistrySlice(),
]
const interpreter = new CombinedInterpreter(slices.flatMap((slice) => slice.interpreters))
const marshaller = new CombinedMarshaller(slices.flatMap((slice) => slice.marshallers))
const blank = RootState.of(slices.flatMap((slice) => slice.subStates))

/** An entry that cannot be read does nothing, as in the app. */
export const readEntry = ({ clientUuid, name, opData, number, created }: StoredEntry): JournalEntry =>
  new JournalEntry({
    id: clientUuid,
    originator: Originator.empty,
    name,
    ops: readCommands(opData),
    sequenceNumber: number,
    locallyCreated: new Date(created),
  })

/**
 * One failure, in the JSON or in any command, empties the whole entry and not just the command at
 * fault. The entry itself stays in the list with its sequence number.
 */
function readCommands(text: string): readonly Command<unknown>[] {
  try {
    return marshaller.unmarshal(JSON.parse(text))
  } catch {
    return []
  }
}

type Replay<Outcome> = (
  projectId: string,
  stored: string | undefined,
  entries: readonly JournalEntry[],
) => Promise<Outcome>

/** What the app has after it has opened a stored project and played the entries that follow. */
export const replayHistory: Replay<RootState> = async (projectId, stored, entries) => {
  // The stored project has to be in place before the history plays on top of it, and the entries
  // must be those that come after it. Without a stored project the entries play from the blank
  // state, so they should then begin with the journal's first.
  const play = program(function* () {
    if (stored) yield* new SetProjectData({ projectId, projectData: stored, dataFormat: 3 })
    yield* replay(HistoryState.empty.copy({ entries: LongList.of(entries) }), HistorySnapshots.empty, 0)
  })
  // Each replay starts from the same blank state and works with the state that is returned, so
  // replays do not build on one another.
  const { state } = await interpreter.transitionState(play, blank, {})
  return state
}

export const replayJournal: Replay<Project> = async (...history) =>
  (await replayHistory(...history)).get(ProjectState).project
