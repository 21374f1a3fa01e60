import { setPriority } from 'node:os'
import { join } from 'node:path'
import { workerData } from 'node:worker_threads'
import { Contents } from '../content/Contents.ts'
import { StoredFiles } from '../content/StoredFiles.ts'
import { Uploads } from '../content/Uploads.ts'
import type { ProjectTask } from '../journal/ProjectWorkers.ts'
import { Database } from '../storage/Database.ts'
import { makeMix } from './makeMix.ts'

// On Linux each thread has a priority of its own: answers to requests come first.
if (process.platform === 'linux') setPriority(10)

const { dataFolder, projectId }: ProjectTask = workerData
const database = new Database(dataFolder)
const files = new StoredFiles(join(dataFolder, 'files'))
const contents = new Contents(database, files, new Uploads(database, files))
await makeMix(projectId, { database, dataFolder, files, contents })
database.close()
