import { extname, join } from 'node:path'
import fastifyStatic from '@fastify/static'
import type { FastifyInstance } from 'fastify'

/** The web app. A path that names no file is a page of the app's own router. */
export async function serveApp(service: FastifyInstance, { folder }: { folder: string }) {
  await service.register(fastifyStatic, {
    root: folder,
    serve: false,
    cacheControl: false,
    // The build puts compressed copies beside the files.
    preCompressed: true,
    setHeaders(reply, path) {
      // Files below "immutable" bear a hash in their name; all others are asked for anew each time.
      const lasting = path.startsWith(join(folder, 'immutable'))
      reply.header('Cache-Control', lasting ? 'public, max-age=31536000, immutable' : 'no-cache')
    },
  })
  // The router passes over closing slashes, but relative addresses in the page do not.
  service.get('/app', ({ url }, reply) =>
    url.startsWith('/app/') ? reply.sendFile('index.html') : reply.redirect('/app/'),
  )
  service.get<{ Params: { '*': string } }>('/app/*', ({ params }, reply) =>
    reply.sendFile(extname(params['*']) ? params['*'] : 'index.html'),
  )
}
