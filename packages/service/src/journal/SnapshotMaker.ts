import { ProjectWorkers } from './ProjectWorkers.ts'

/** Takes snapshots of projects one after the other. */
export class SnapshotMaker extends ProjectWorkers {
  constructor(dataFolder: string) {
    const script = new URL('./snapshotWorker.ts', import.meta.url)
    super(dataFolder, { result: 'snapshot', script, most: 1 })
  }
}
