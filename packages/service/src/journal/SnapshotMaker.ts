import { ProjectWorkers } from './ProjectWorkers.ts'

/** Takes snapshots of projects, from which they open fast, one after the other. Apps ask for one when somebody leaves. */
export class SnapshotMaker extends ProjectWorkers {
  constructor(dataFolder: string) {
    const script = new URL('./snapshotWorker.ts', import.meta.url)
    super(dataFolder, { result: 'snapshot', script, most: 1 })
  }
}
