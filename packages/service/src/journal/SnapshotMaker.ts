import { minute } from '@quavella/qutils/durations'
import type { Database } from '../storage/Database.ts'
import { ProjectWorkers } from './ProjectWorkers.ts'

/** Takes snapshots of projects, from which they open fast. Apps ask for one when somebody leaves. */
export class SnapshotMaker extends ProjectWorkers {
  constructor(database: Database, dataFolder: string) {
    const script = new URL('./snapshotWorker.ts', import.meta.url)
    super(database, dataFolder, { result: 'snapshot', script, most: 2, longest: 5 * minute })
  }
}
