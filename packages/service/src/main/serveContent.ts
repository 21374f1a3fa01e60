/*
 * Builds the stores for recordings, loops, presets and stretched sounds and adds their routes. One
 * StoredFiles lies beneath uploads, contents, stretch tasks and catalogue sounds, and the daily
 * cleaning asks all who may hold a file before it goes. Sounds for the cache and stretching have
 * separate workers, so neither waits for the other. It has to run as a plugin of its own, because
 * it sets up file sending and body reading for its own routes.
 */
import { join } from 'node:path'
import fastifyStatic from '@fastify/static'
import { hour } from '@quavella/qutils/durations'
import type { FastifyInstance } from 'fastify'
import { Accounts } from '../accounts/Accounts.ts'
import { CatalogueSounds } from '../catalogue/CatalogueSounds.ts'
import { Loops } from '../catalogue/Loops.ts'
import { loopRoutes } from '../catalogue/loopRoutes.ts'
import { Presets } from '../catalogue/Presets.ts'
import { presetRoutes } from '../catalogue/presetRoutes.ts'
import { readSeed } from '../catalogue/Seed.ts'
import { Contents } from '../content/Contents.ts'
import { contentRoutes } from '../content/contentRoutes.ts'
import { StemProjects } from '../content/StemProjects.ts'
import { StoredFiles } from '../content/StoredFiles.ts'
import { Uploads } from '../content/Uploads.ts'
import { uploadRoutes } from '../content/uploadRoutes.ts'
import { Journal } from '../journal/Journal.ts'
import { addPages, type Site } from '../pages/showing.ts'
import { Projects } from '../projects/Projects.ts'
import { AttemptLimit } from '../requests/AttemptLimit.ts'
import { addRoutes } from '../requests/answering.ts'
import { readForms } from '../requests/readForms.ts'
import { readStreams } from '../requests/readStreams.ts'
import { SoundCache } from '../sound/SoundCache.ts'
import { SoundWorkers } from '../sound/SoundWorkers.ts'
import type { Database } from '../storage/Database.ts'
import { oldestCopyTime } from '../storage/databaseCopies.ts'
import { StretchTasks } from '../stretching/StretchTasks.ts'
import { stretchRoutes } from '../stretching/stretchRoutes.ts'
import { loopPages } from '../website/loopPages.ts'
import { cleanDaily } from './cleanDaily.ts'

/** Bytes. */
const cacheLimit = 500_000_000

interface Options {
  readonly database: Database
  readonly dataFolder: string
  readonly site: Site
  readonly isSound: () => Promise<boolean>
}

/** What projects are made of: recordings, notes, loops, instruments. */
export async function serveContent(service: FastifyInstance, options: Options) {
  const { database, dataFolder, site, isSound } = options
  const files = new StoredFiles(join(dataFolder, 'files'))
  const uploads = new Uploads(database, files)
  const contents = new Contents(database, files, uploads)
  const projects = new Projects(database)
  const accounts = new Accounts(database)
  // No address names a file: each route sends its own.
  await service.register(fastifyStatic, { root: files.folder, serve: false, cacheControl: false })

  // Read once and given to both, so presets and loops start from the same seed.
  const seed = readSeed()
  const presets = new Presets(database, seed)
  const loops = new Loops(database, seed)
  const workers = new SoundWorkers()
  // The cache has its own folder beside the stored files, so the cleaning below doesn't look at it
  // and its size is left to the limit of 500 MB.
  const cache = new SoundCache(join(dataFolder, 'sounds'), workers, cacheLimit)
  const sounds = new CatalogueSounds(presets, files, cache)
  // Previews never wait for long recordings.
  const stretchers = new SoundWorkers()
  const stretchTasks = new StretchTasks(database, files, stretchers)
  // Both pools close side by side, and the stop goes on when both are done. The void drops their
  // results, as the hook has nothing to answer.
  service.addHook('preClose', async () => void (await Promise.all([workers.close(), stretchers.close()])))

  // Old uploads and tasks are forgotten first, so that their files can count as unneeded in the
  // same run. The time of the oldest database copy goes along because a copy that is put back may
  // name files the present database has let go.
  cleanDaily(service, isSound, () => {
    uploads.forgetOld()
    stretchTasks.forgetOld()
    // One claim is enough to keep a file. Any new store that refers to files must join this list,
    // or its files count as unneeded.
    const isNeeded = (id: string) => [uploads, contents, loops, stretchTasks].some((users) => users.has(id))
    return files.clean(isNeeded, oldestCopyTime(dataFolder))
  })

  // What readStreams sets up on this inner service stays with the upload routes and doesn't change
  // how the others read their bodies.
  service.register(async (service) => {
    readStreams(service)
    addRoutes(service, uploadRoutes, { uploads })
  })
  readForms(service)
  const stemProjects = new StemProjects(database)
  addRoutes(service, contentRoutes, {
    projects,
    journal: new Journal(database),
    files,
    contents,
    stemProjects,
  })
  addRoutes(service, presetRoutes, { accounts, presets, sounds })
  // Takes the same presets and sounds as the preset routes, so both work with one cache.
  addRoutes(service, loopRoutes, { accounts, projects, contents, presets, loops, sounds })
  addPages(service, loopPages, {
    site,
    files,
    loops,
    cache,
    added: new AttemptLimit({ most: 60, within: hour }),
  })
  addRoutes(service, stretchRoutes, { uploads, files, tasks: stretchTasks })
}
