import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { Project } from '@quavella/qproject/project/Project'
import { Journal } from '../journal/Journal.ts'
import { replayJournal } from '../journal/replayJournal.ts'
import { Snapshots } from '../journal/Snapshots.ts'
import { takeSnapshot } from '../journal/takeSnapshot.ts'
import type { Database } from '../storage/Database.ts'
import { type ContentSources, loadContents } from './loadContents.ts'
import { Mixes } from './Mixes.ts'
import { renderMix } from './renderMix.ts'

interface Sources extends ContentSources {
  readonly database: Database
  readonly dataFolder: string
}

/** Mixes the project as the latest entry of its journal left it, unless that has been done. */
export async function makeMix(projectId: string, { database, dataFolder, ...sources }: Sources) {
  const mixes = new Mixes(database, dataFolder)
  await takeSnapshot(database, projectId)
  const last = new Journal(database).highestNumber(projectId)
  const snapshot = new Snapshots(database).newest(projectId, 1, last)
  if (!snapshot || mixes.find(projectId, snapshot.number)?.files) return
  const { number } = snapshot
  const stored = new Snapshots(database).newestWithData(projectId, number)
  const project = stored?.number === number ? await replayJournal(projectId, stored.data, []) : Project.empty
  const files = randomBytes(16).toString('hex')
  const duration = await renderMix(await loadContents(projectId, project, sources), join(mixes.folder, files))
  await mixes.clean(mixes.keep(projectId, { number, files, duration }))
}
