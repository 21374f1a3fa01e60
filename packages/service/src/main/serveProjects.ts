/*
 * Adds the routes for projects, folders, journals, mixes and collaboration, and takes in live
 * connections. These come through the server's upgrade event, past Fastify's routes, and go to one
 * RealtimeHost that the project, journal and realtime routes use too. Mixes and their maker are
 * joined in MixStatuses, which is all that the project and journal routes see of them. When the
 * service stops, live connections end first and the makers close later.
 */
import type { IncomingMessage } from 'node:http'
import fastifyStatic from '@fastify/static'
import { day } from '@quavella/qutils/durations'
import type { FastifyInstance } from 'fastify'
import type { Accounts } from '../accounts/Accounts.ts'
import type { Sessions } from '../accounts/Sessions.ts'
import { ChannelTokens } from '../collaboration/ChannelTokens.ts'
import { collaborationRoutes } from '../collaboration/collaborationRoutes.ts'
import { Invites } from '../collaboration/Invites.ts'
import { realtimeRoutes } from '../collaboration/realtimeRoutes.ts'
import { Journal } from '../journal/Journal.ts'
import { journalRoutes } from '../journal/journalRoutes.ts'
import { SnapshotMaker } from '../journal/SnapshotMaker.ts'
import { Snapshots } from '../journal/Snapshots.ts'
import type { PushMessages } from '../messages/PushMessages.ts'
import { Mixes } from '../mixes/Mixes.ts'
import { MixMaker } from '../mixes/MixMaker.ts'
import { MixStatuses } from '../mixes/MixStatuses.ts'
import { mixRoutes } from '../mixes/mixRoutes.ts'
import { Folders } from '../projects/Folders.ts'
import { folderRoutes } from '../projects/folderRoutes.ts'
import { Projects } from '../projects/Projects.ts'
import { projectRoutes } from '../projects/projectRoutes.ts'
import { RealtimeHost } from '../realtime/RealtimeHost.ts'
import type { AttemptLimit } from '../requests/AttemptLimit.ts'
import { addRoutes } from '../requests/answering.ts'
import type { Database } from '../storage/Database.ts'
import { cleanDaily } from './cleanDaily.ts'

interface Parts {
  readonly database: Database
  readonly accounts: Accounts
  /**
   * Must be the instance that admits the requests: sessions ended on another would leave their
   * live connections open.
   */
  readonly sessions: Sessions
  /** By the visitor's network. */
  readonly namesAskedFor: AttemptLimit
  readonly pushMessages: PushMessages
  readonly dataFolder: string
  readonly isSound: () => Promise<boolean>
  /** Whether a live connection comes from a page of the service, or from no page at all. */
  readonly isOwnConnection: (request: IncomingMessage) => boolean
}

/** Milliseconds after which mixes that nobody has wanted to hear make room. */
const unwantedMixes = 90 * day

/** Projects, their journals, and those who work on them together. */
export function serveProjects(service: FastifyInstance, parts: Parts) {
  const { database, accounts, sessions, namesAskedFor, pushMessages, dataFolder, isSound, isOwnConnection } =
    parts
  const projects = new Projects(database)
  const journal = new Journal(database)
  const tokens = new ChannelTokens(projects, sessions)
  const realtime = new RealtimeHost((token) => tokens.read(token))
  // Without this, a live connection would outlast the session it was opened with.
  sessions.ended.add((ids) => realtime.endSessions(ids))
  // Fastify's hooks don't see upgrades, so the origin is checked here. The query is cut off first:
  // "/?a=1" counts as "/". Node leaves the socket to this listener, so one that is refused must be
  // destroyed or it would stay open.
  service.server.on('upgrade', (request, socket, head) => {
    if (request.url?.split('?')[0] === '/' && isOwnConnection(request)) realtime.accept(request, socket, head)
    else socket.destroy()
  })
  // The server waits for upgraded sockets when it closes, but closing idle connections doesn't
  // reach them. They must end before that wait begins.
  service.addHook('preClose', async () => realtime.close())
  const snapshotMaker = new SnapshotMaker(database, dataFolder)
  // Not before onClose, as requests that are still being answered may need the maker.
  service.addHook('onClose', () => snapshotMaker.close())

  const mixes = new Mixes(database, dataFolder)
  const maker = new MixMaker(database, dataFolder)
  service.addHook('onClose', () => maker.close())
  const statuses = new MixStatuses({ mixes, maker, journal })

  // The time is worked out in each run, so the border moves along: on day 100 it lies at day 10.
  cleanDaily(service, isSound, () => mixes.archive(Date.now() - unwantedMixes))

  addRoutes(service, projectRoutes, { database, projects, journal, mixes: statuses, realtime })
  // The static plugin adds its sending method to the service it is registered on. The inner
  // service keeps this root apart from those of the app and the stored files.
  service.register(async (service) => {
    // No address names a file: the route sends it.
    await service.register(fastifyStatic, { root: mixes.folder, serve: false, cacheControl: false })
    addRoutes(service, mixRoutes, { projects, mixes, statuses })
  })
  addRoutes(service, folderRoutes, { folders: new Folders(database), projects })
  addRoutes(service, journalRoutes, {
    projects,
    journal,
    snapshots: new Snapshots(database),
    snapshotMaker,
    mixes: statuses,
    realtime,
  })
  addRoutes(service, collaborationRoutes, {
    database,
    accounts,
    projects,
    invites: new Invites(database, projects),
    pushMessages,
    namesAskedFor,
  })
  // Must be the same tokens that the host reads with, and the host that holds the connections.
  addRoutes(service, realtimeRoutes, { projects, tokens, realtime })
}
