import { indexOfEntry } from '@quavella/acp/history/fates'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { SetJournalEntryEnabled } from '@quavella/acp/history/historyCommands'
import { projectBefore } from '@quavella/acp/history/projectsOfHistory'
import { SetRegionData } from '@quavella/acp/project_management/commands/regionCommands'
import type { RegionRef } from '@quavella/acp/project_management/editing'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { type Command, empty, traverseCommand } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { AttemptCommand } from '@quavella/freedux/meta_commands'
import type { BaseStore } from '@quavella/freedux/Store'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import type { Project } from '@quavella/qproject/project/Project'
import { ignored } from '@quavella/qutils/promises'
import {
  distinct,
  distinctUntilChanged,
  filter,
  map,
  type Observable,
  skip,
  startWith,
  takeWhile,
} from 'rxjs'
import { onlyIn } from '../edit/onlyIn.ts'
import { setMeasures } from '../edit/region_editing.ts'

/** Other audio for a region, and the window in it where that is another one. */
interface Exchange extends RegionRef {
  readonly data: AudioData
  readonly dataStart?: number
  readonly dataEnd?: number
}

/** Gives other audio for what doesn't fit, from the song as it is right after the edit by now. */
type FindExchanges = (song: Project) => Promise<readonly Exchange[]>

export const haveSameTune = (one: Project, other: Project): boolean =>
  one.bpm === other.bpm && one.key === other.key

/**
 * Looks after an edit of the user that gave the song its tempo or key, as long as the song is open. Others may have changed
 * either at the same moment without knowing of it, and may undo an earlier change. For each tempo and key that the song
 * comes to have with the edit, the audio that doesn't fit is exchanged.
 */
export function keepFitting(
  store: BaseStore,
  isEdit: (entry: JournalEntry) => boolean,
  findExchanges: FindExchanges,
): void {
  const { id: entryId = '' } = store.get(HistoryState).entries.findLast(isEdit) ?? {}
  whileOpen(store)
    .pipe(
      // Before that, others may still come before it.
      filter(({ unacknowledged }) => unacknowledged.every(({ id }) => id !== entryId)),
      map(({ entries }) => indexOfEntry(entries, entryId)),
      filter((index) => index >= 0),
      map((index) => projectBefore(store.rootStateStream.value, index + 1)),
      distinct(({ bpm, key }) => `${bpm} ${key?.shortName}`),
    )
    .subscribe((song) => void ignored(exchange(store, song, findExchanges(song))))
}

const whileOpen = (store: BaseStore): Observable<HistoryState> => {
  const { id } = store.get(ProjectState).project
  return store.stateStream(HistoryState).pipe(takeWhile(() => store.get(ProjectState).project.id === id))
}

async function exchange(store: BaseStore, song: Project, finding: ReturnType<FindExchanges>) {
  const exchanges = await finding
  if (exchanges.length === 0) return
  await store.perform(onlyIn(song.id, traverseCommand(exchanges, exchangeAudio)), 'persist')

  const ids = new Set(exchanges.map(({ data }) => data.id))
  const isExchange = (op: Command<unknown>) => op instanceof SetRegionData && ids.has(op.data.id)
  const entry = store.get(HistoryState).entries.findLast(({ ops }) => ops.some(isExchange))
  if (entry) holdInTune(entry.id, song, store)
}

const exchangeAudio = ({ trackId, regionId, data, ...window }: Exchange): Command => {
  const place = { trackId, regionId }
  const exchange = new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: false })
  // The region may have gone meanwhile.
  return new AttemptCommand(exchange.andThen(setMeasures(place, window)), () => empty)
}

/**
 * Lets the entry act as long as the song comes to it in this tempo and key. It has others there once an earlier change is
 * undone, or when a later one was still unknown.
 */
function holdInTune(journalEntryId: string, song: Project, store: BaseStore): void {
  const isInTune = ({ entries }: HistoryState) => {
    const index = indexOfEntry(entries, journalEntryId)
    return haveSameTune(projectBefore(store.rootStateStream.value, index), song)
  }
  whileOpen(store)
    .pipe(map(isInTune), startWith(true), distinctUntilChanged(), skip(1))
    .subscribe((enabled) => {
      const follow = new SetJournalEntryEnabled({ journalEntryId, enabled })
      void store.perform(onlyIn(song.id, follow), 'persist')
    })
}
