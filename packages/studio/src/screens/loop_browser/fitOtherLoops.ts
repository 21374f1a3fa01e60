import { concernsTrack } from '@quavella/acp/history/additions'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import type { LoopsController } from '@quavella/acp/loops/LoopsController'
import { LoopsState } from '@quavella/acp/loops/LoopsState'
import { AddAudioRegion } from '@quavella/acp/project_management/commands/regionCommands'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Project } from '@quavella/qproject/project/Project'
import { keepFitting } from '../../song/timestretch/keepFitting.ts'

interface Needs {
  readonly store: BaseStore
  readonly loopsController: Pick<LoopsController, 'getAudioLoopData'>
}

/**
 * Looks after a song to which the user has just added the first loop, on this track. Others may have done so at the same
 * moment, and each loop gave the song its tempo. That of the last one holds: whoever added it fetches anew what was made
 * for another tempo.
 */
export const fitOtherLoops = (trackId: string, { store, loopsController }: Needs): void =>
  keepFitting(
    store,
    (entry) => concernsTrack(entry, trackId),
    async (song) => {
      const { loops } = store.get(LoopsState)
      const fetching = findUnfitting(store.get(HistoryState), song).map(async (addition) => {
        const { trackId, regionId, dataStart, dataEnd, data: old } = addition
        const loop = loops.get(old.ancestor?.loopId ?? '')
        const data = loop && (await loopsController.getAudioLoopData(loop, song))
        if (!data) return []
        // With the same window as before.
        const ratio = (old.ancestor?.stretchBpm ?? song.bpm) / song.bpm
        return [{ trackId, regionId, data, dataStart: dataStart * ratio, dataEnd: dataEnd * ratio }]
      })
      return (await Promise.all(fetching)).flat()
    },
  )

/** The loops that were made for another tempo than the song has. */
const findUnfitting = ({ entries }: HistoryState, song: Project): readonly AddAudioRegion[] =>
  entries
    .slice()
    .flatMap(({ ops }) => ops.filter((op) => op instanceof AddAudioRegion))
    .filter(({ data, regionId }) => {
      const { stretchBpm = song.bpm } = data.ancestor ?? {}
      return stretchBpm !== song.bpm && song.maybeGetRegion(regionId) !== undefined
    })
