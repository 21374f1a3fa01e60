import { concernsTrack } from '@quavella/acp/history/additions'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { SetJournalEntryEnabled } from '@quavella/acp/history/historyCommands'
import { projectBefore } from '@quavella/acp/history/projectsOfHistory'
import type { LoopsController } from '@quavella/acp/loops/LoopsController'
import { LoopsState } from '@quavella/acp/loops/LoopsState'
import { AddAudioRegion, SetRegionData } from '@quavella/acp/project_management/commands/regionCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { type Command, empty, traverseCommand } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { AttemptCommand } from '@quavella/freedux/meta_commands'
import type { BaseStore } from '@quavella/freedux/Store'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import type { Project } from '@quavella/qproject/project/Project'
import { distinctUntilChanged, filter, firstValueFrom, map, skip, startWith, takeWhile } from 'rxjs'
import { onlyIn } from '../../song/edit/onlyIn.ts'
import { setMeasures } from '../../song/edit/region_editing.ts'

interface Needs {
  readonly store: BaseStore
  readonly loopsController: Pick<LoopsController, 'getAudioLoopData'>
}

/**
 * Looks after a song to which the user has just added the first loop, on this track. Others may have done so at the same
 * moment, and each loop gave the song its tempo. That of the last one holds: whoever added it fetches anew what was made
 * for another tempo.
 */
export async function fitOtherLoops(trackId: string, { store, loopsController }: Needs): Promise<void> {
  const history = store.stateStream(HistoryState)
  const entryId = history.value.entries.find((entry) => concernsTrack(entry, trackId))?.id
  const isNumbered = ({ unacknowledged }: HistoryState) => unacknowledged.every(({ id }) => id !== entryId)
  await firstValueFrom(history.pipe(filter(isNumbered)))

  const root = store.rootStateStream.value
  const { entries } = history.value
  const end = entries.findIndex(({ id }) => id === entryId) + 1
  const [song, { loops }] = [projectBefore(root, end), root.get(LoopsState)]
  const fetching = findUnfitting(entries.slice(0, end), song).map(async (addition) => {
    const loop = loops.get(addition.data.ancestor?.loopId ?? '')
    const data = loop && (await loopsController.getAudioLoopData(loop, song))
    return data ? [{ addition, data }] : []
  })
  const fetched = (await Promise.all(fetching)).flat()
  if (fetched.length === 0) return
  const exchange = traverseCommand(fetched, ({ addition, data }) => exchangeLoop(addition, data, song))
  await store.perform(onlyIn(song.id, exchange), 'persist')

  const ids = new Set(fetched.map(({ data }) => data.id))
  const isExchange = (op: Command<unknown>) => op instanceof SetRegionData && ids.has(op.data.id)
  const entry = history.value.entries.find(({ ops }) => ops.some(isExchange))
  if (entry) holdInTempo(entry.id, song, store)
}

/** The loops that were made for another tempo than the song has. */
const findUnfitting = (entries: readonly JournalEntry[], song: Project): readonly AddAudioRegion[] =>
  entries
    .flatMap(({ ops }) => ops.filter((op) => op instanceof AddAudioRegion))
    .filter(({ data, regionId }) => {
      const { stretchBpm = song.bpm } = data.ancestor ?? {}
      return stretchBpm !== song.bpm && song.maybeGetRegion(regionId) !== undefined
    })

/**
 * Lets the entry act as long as the song comes to it in this tempo. It has another one there once the first loop is
 * undone, or when a later one was still unknown.
 */
function holdInTempo(journalEntryId: string, { id: projectId, bpm }: Project, store: BaseStore): void {
  const isInTempo = ({ entries }: HistoryState) => {
    const index = entries.findIndex(({ id }) => id === journalEntryId)
    return projectBefore(store.rootStateStream.value, index).bpm === bpm
  }
  store
    .stateStream(HistoryState)
    .pipe(
      takeWhile(() => store.get(ProjectState).project.id === projectId),
      map(isInTempo),
      startWith(true),
      distinctUntilChanged(),
      skip(1),
    )
    .subscribe((enabled) => {
      const follow = new SetJournalEntryEnabled({ journalEntryId, enabled })
      void store.perform(onlyIn(projectId, follow), 'persist')
    })
}

/** With the same window as before, whatever tempo the song has by now. */
function exchangeLoop(addition: AddAudioRegion, data: AudioData, { bpm }: Project): Command {
  const { trackId, regionId, dataStart, dataEnd } = addition
  const ratio = (addition.data.ancestor?.stretchBpm ?? bpm) / bpm
  const place = { trackId, regionId }
  const exchange = new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: false })
  const fitWindow = setMeasures(place, { dataStart: dataStart * ratio, dataEnd: dataEnd * ratio })
  // The region may have gone meanwhile.
  return new AttemptCommand(exchange.andThen(fitWindow), () => empty)
}
