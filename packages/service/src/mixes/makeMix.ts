/*
 * Brings the files of a project's latest mix up to date, with as little rendering as possible. It
 * takes a snapshot, then looks for a whole mix of that number, then for one of another project
 * with the same song, and renders only when neither will do.
 */
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { migrateProject } from '@quavella/acp/project_management/stored/migrateProject'
import { Project } from '@quavella/qproject/project/Project'
import { object } from '@quavella/qutils/codecs'
import { encodeJson } from '@quavella/qutils/json'
import { Journal } from '../journal/Journal.ts'
import { nameContent } from '../journal/nameContent.ts'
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
  if (!snapshot) return
  const { number } = snapshot
  const present = mixes.find(projectId, number)?.files
  // A mix of the right number is still made again if a format is missing or if content has arrived
  // that was silent in it.
  if (present && mixes.isWhole(present) && !mixes.isOutdated(projectId, number)) return
  const song = mixes.givenSong(projectId)
  // Sharing also enters the mix for this project, so returning on the next line leaves it
  // registered.
  const shared = song && mixes.share(projectId, song)?.files
  if (shared && mixes.isWhole(shared)) return
  const data = new Snapshots(database).dataOf(projectId, number)
  const project = data ? await openSnapshot(database, data, projectId) : Project.empty
  // Content without a server id will be silent in this mix. Its ids are stored with it, so that
  // isOutdated can tell when some has come.
  const lacking = project.trackRegions.filter(({ data }) => !data.serverId).map(({ data }) => data.id)
  // All who have the same song get the files that were still missing.
  const files = shared || randomBytes(16).toString('hex')
  const duration = await renderMix(await loadContents(projectId, project, sources), join(mixes.folder, files))
  // The mix is registered before cleaning, so clean finds its name in the database and leaves its
  // files alone.
  await mixes.clean(mixes.keep(projectId, { number, files, duration, lacking }))
}

/** With the content that has come since it was taken, perhaps by an earlier version. */
function openSnapshot(database: Database, data: string, projectId: string): Promise<Project> {
  const named = nameContent(database, projectId, migrateProject(object.read(JSON.parse(data))))
  // No entries are replayed; this only turns the stored form into a Project.
  return replayJournal(projectId, encodeJson(named), [])
}
