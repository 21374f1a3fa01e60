import { workerData } from 'node:worker_threads'
import { Database } from '../storage/Database.ts'
import type { SnapshotTask } from './SnapshotMaker.ts'
import { takeSnapshot } from './takeSnapshot.ts'

const { dataFolder, projectId }: SnapshotTask = workerData
const database = new Database(dataFolder)
await takeSnapshot(database, projectId)
database.close()
