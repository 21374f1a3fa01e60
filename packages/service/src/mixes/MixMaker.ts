import { availableParallelism } from 'node:os'
import { ProjectWorkers } from '../journal/ProjectWorkers.ts'

/** Half of the processors stay free for answers, snapshots and loops. */
const most = Math.max(1, Math.floor(availableParallelism() / 2))

/** Mixes projects a few at a time. */
export class MixMaker extends ProjectWorkers {
  constructor(dataFolder: string) {
    super(dataFolder, { result: 'mix', script: new URL('./mixWorker.ts', import.meta.url), most })
  }
}
