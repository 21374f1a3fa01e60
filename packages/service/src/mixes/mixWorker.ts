/*
 * Makes the mix of the one project that its task names, with the database and stored files of the
 * task's data folder.
 */
import { setPriority } from 'node:os'
import { join } from 'node:path'
import { Contents } from '../content/Contents.ts'
import { StoredFiles } from '../content/StoredFiles.ts'
import { Uploads } from '../content/Uploads.ts'
import { readTask } from '../journal/ProjectWorkers.ts'
import { Database } from '../storage/Database.ts'
import { makeMix } from './makeMix.ts'

// Answers to requests come first.
setPriority(10)

const { dataFolder, projectId } = readTask()
const database = new Database(dataFolder)
const files = new StoredFiles(join(dataFolder, 'files'))
const contents = new Contents(database, files, new Uploads(database, files))
await makeMix(projectId, { database, dataFolder, files, contents })
// Must wait for the mix, which is handed this same database.
database.close()
