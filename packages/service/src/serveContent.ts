/*
 * Wires up storage, uploads and routes for content, and keeps the folder of files tidy. Uploads,
 * contents and routes share one `StoredFiles`, so they mean the same folder. A cleaning runs at
 * the start and then once a day until the service closes.
 */
import { join } from 'node:path'
import fastifyStatic from '@fastify/static'
import type { FastifyInstance } from 'fastify'
import { Contents } from './content/Contents.ts'
import { contentRoutes } from './content/contentRoutes.ts'
import { StemProjects } from './content/StemProjects.ts'
import { StoredFiles } from './content/StoredFiles.ts'
import { Uploads } from './content/Uploads.ts'
import { uploadRoutes } from './content/uploadRoutes.ts'
import { Journal } from './journal/Journal.ts'
import { Projects } from './projects/Projects.ts'
import type { Database } from './storage/Database.ts'

const day = 24 * 60 * 60 * 1000

interface Options {
  readonly database: Database
  readonly dataFolder: string
}

/** What projects are made of: recordings, notes, loops, instruments. */
export async function serveContent(service: FastifyInstance, { database, dataFolder }: Options) {
  const files = new StoredFiles(join(dataFolder, 'files'))
  const uploads = new Uploads(database, files)
  const contents = new Contents(database, files, uploads)
  const projects = new Projects(database)
  // With `serve: false` the plugin adds no routes of its own; files go out only where a handler
  // sends them.
  await service.register(fastifyStatic, { root: files.folder, serve: false })

  let cleaned = Promise.resolve()
  const clean = () => {
    uploads.forgetOld()
    // An id stays when either side knows it, so a file still being uploaded is kept. Errors are
    // caught here, so `cleaned` does not reject and closing cannot fail by it.
    cleaned = files
      .clean((id) => uploads.has(id) || contents.has(id))
      .catch((error) => console.error(`Old files stay on the disk: ${error}`))
  }
  clean()
  const cleaning = setInterval(clean, day).unref()
  service.addHook('onClose', () => {
    clearInterval(cleaning)
    // Closing waits for the cleaning begun last.
    return cleaned
  })

  service.register(uploadRoutes, { uploads })
  const stemProjects = new StemProjects(database)
  contentRoutes(service, { projects, journal: new Journal(database), files, contents, stemProjects })
}
