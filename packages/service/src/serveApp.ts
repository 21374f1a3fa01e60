import { extname, join } from 'node:path'
import fastifyStatic from '@fastify/static'
import type { FastifyInstance } from 'fastify'

/** The web app. A path that names no file is a page of the app's own router. */
export async function serveApp(service: FastifyInstance, { folder }: { folder: string }) {
  await service.register(fastifyStatic, {
    root: folder,
    serve: false,
    cacheControl: false,
    setHeaders(reply, path) {
      // Files below "immutable" bear a hash in their name; all others are asked for anew each time.
      const lasting = path.startsWith(join(folder, 'immutable'))
      reply.header('Cache-Control', lasting ? 'public, max-age=31536000, immutable' : 'no-cache')
    },
  })
  service.get('/', (_, reply) => reply.redirect('/app/'))
  service.get('/app', (_, reply) => reply.redirect('/app/'))
  service.get<{ Params: { '*': string } }>('/app/*', ({ params }, reply) =>
    reply.sendFile(extname(params['*']) ? params['*'] : 'index.html'),
  )
}
