/*
 * Takes one snapshot of the project its task names, then closes the database.
 */
import { Database } from '../storage/Database.ts'
import { readTask } from './ProjectWorkers.ts'
import { takeSnapshot } from './takeSnapshot.ts'

const { dataFolder, projectId } = readTask()
const database = new Database(dataFolder)
await takeSnapshot(database, projectId)
database.close()
