import { workerData } from 'node:worker_threads'
import { Database } from '../storage/Database.ts'
import type { ProjectTask } from './ProjectWorkers.ts'
import { takeSnapshot } from './takeSnapshot.ts'

const { dataFolder, projectId }: ProjectTask = workerData
const database = new Database(dataFolder)
await takeSnapshot(database, projectId)
database.close()
