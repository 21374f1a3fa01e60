/*
 * Puts the whole service together without listening yet. The origin check and the count of
 * requests are set up on the outer server before any route is added. The app's files are served
 * from there, while compression, admission and text limits belong to an inner plugin with all
 * other routes. Sessions and push messages exist once and are handed down, since ending a session
 * must reach whoever holds something open for it. When the service stops, the database closes
 * after the last answer, and the folder is unlocked last.
 */
import { randomBytes } from 'node:crypto'
import compress from '@fastify/compress'
import cookies from '@fastify/cookie'
import forms from '@fastify/formbody'
import { hour } from '@quavella/qutils/durations'
import fastify, { type FastifyInstance } from 'fastify'
import { Accounts } from '../accounts/Accounts.ts'
import { admitRequests } from '../accounts/admitRequests.ts'
import { Entrance } from '../accounts/Entrance.ts'
import { KnownDevices } from '../accounts/KnownDevices.ts'
import { limitTexts } from '../accounts/limitTexts.ts'
import { PasswordGuard } from '../accounts/PasswordGuard.ts'
import { Sessions } from '../accounts/Sessions.ts'
import { PushMessages } from '../messages/PushMessages.ts'
import { drawWindow } from '../pages/drawDocument.ts'
import { describeFailure, sendPage } from '../pages/showing.ts'
import { AttemptLimit } from '../requests/AttemptLimit.ts'
import { checkOrigin, isOwnConnection } from '../requests/checkOrigin.ts'
import { countRequests } from '../requests/countRequests.ts'
import { ServiceError, sendError } from '../requests/ServiceError.ts'
import { originOf, type Settings } from '../settings/Settings.ts'
import { Database } from '../storage/Database.ts'
import { keepSecret } from '../storage/keepSecret.ts'
import { lockFolder } from '../storage/lockFolder.ts'
import { siteFrame } from '../website/siteFrame.ts'
import { cleanDaily } from './cleanDaily.ts'
import { serveAccounts } from './serveAccounts.ts'
import { serveApp } from './serveApp.ts'
import { serveContent } from './serveContent.ts'
import { serveProjects } from './serveProjects.ts'
import { serveWebsite } from './serveWebsite.ts'

/** Nothing is cleaned away unless `isSound` says so of the database: what a damaged one doesn't name may be needed. */
export function createService(settings: Settings, isSound = async () => true): FastifyInstance {
  const { dataFolder, appFolder, hosts } = settings
  const service = createServer(settings)
  const allAnswered = countRequests(service)
  checkOrigin(service, hosts)

  // Locked before the database is opened, so a second service on the same folder fails before it
  // touches the data.
  const unlock = lockFolder(dataFolder)
  const database = new Database(dataFolder)
  const sessions = new Sessions(database)
  const pushMessages = new PushMessages(database)
  // Whoever keeps something open for a session adds itself here, as the realtime host does in
  // serveProjects.
  sessions.ended.add((ids) => pushMessages.endSessions(ids))
  service.addHook('preClose', async () => pushMessages.close())
  // Fastify runs the onClose hooks of inner plugins first, so the makers in serveProjects are
  // closed before the database. The count is awaited because a handler may still be at work after
  // its client has gone.
  service.addHook('onClose', async () => {
    await allAnswered()
    database.close()
    unlock()
  })
  cleanDaily(service, isSound, async () => sessions.endAbandoned())

  service.register(cookies)
  service.register(forms)
  service.register(serveApp, { folder: appFolder })
  service.register(async (service) => {
    // Awaited because the plugin attends to routes as they are added, so it must be in place
    // before those below.
    await service.register(compress, {
      globalDecompression: false,
      encodings: ['gzip'],
      // Small answers would only be slower, and so would all with more effort.
      threshold: 20_000,
      zlibOptions: { level: 1 },
    })
    admitRequests(service, sessions)
    limitTexts(service)
    serveAll(service, { settings, database, sessions, pushMessages, isSound })
  })
  return service
}

/** Answers nothing yet but what can't be answered. */
function createServer({ certificate, proxies }: Settings): FastifyInstance {
  // A request has 300,000 ms, five minutes, to arrive in full. Without proxies, trustProxy is left
  // out and forwarded addresses are not believed. The frameworkErrors handler covers what fails
  // before a route is found, such as the path "/app/%zz".
  const service: FastifyInstance = fastify({
    frameworkErrors: sendError,
    requestTimeout: 300_000,
    routerOptions: { ignoreTrailingSlash: true },
    ...(certificate && { https: certificate }),
    ...(proxies && { trustProxy: [...proxies] }),
  })
  let farewells: NodeJS.Timeout
  // Clients keep their connections open after the last answer, for more than a minute.
  service.addHook('preClose', async () => {
    // Closing once would not do: a connection that is busy now falls idle only after its answer.
    farewells = setInterval(() => service.server.closeIdleConnections(), 50)
  })
  service.addHook('onClose', async () => clearInterval(farewells))
  service.setErrorHandler(sendError)
  service.setNotFoundHandler(async ({ headers }, reply) => {
    const message = 'There is nothing at this address.'
    // A page goes only to those who ask for HTML; others, also those without an accept header, get
    // the error as JSON.
    if (!headers.accept?.includes('text/html')) throw new ServiceError('NotFoundException', message)
    return sendPage(reply.code(404), drawWindow(describeFailure(message)))
  })
  return service
}

interface Parts {
  readonly settings: Settings
  readonly database: Database
  readonly sessions: Sessions
  readonly pushMessages: PushMessages
  readonly isSound: () => Promise<boolean>
}

function serveAll(service: FastifyInstance, { settings, database, sessions, pushMessages, isSound }: Parts) {
  const { dataFolder } = settings
  const deviceKey = keepSecret(dataFolder, 'devices.key', () => randomBytes(32).toString('base64url'))
  const entrance = new Entrance(sessions, new KnownDevices(deviceKey))
  // The same guard goes to the accounts and to the website, so what it keeps holds for both ways
  // of entering.
  const passwords = new PasswordGuard()
  const site = { entrance, frame: siteFrame(database) }
  // Shared by accounts and collaboration: 60 questions to one and 40 to the other use up the 100
  // of an hour.
  const namesAskedFor = new AttemptLimit({ most: 100, within: hour })
  const common = { database, dataFolder, pushMessages }
  // Asked at each call, because with port 0 the real port is known only once the service listens.
  // Before that address() is null and the port of the settings stands.
  const findOrigin = () => {
    const address = service.server.address()
    return originOf(typeof address === 'object' && address ? { ...settings, port: address.port } : settings)
  }
  serveAccounts(service, { ...common, entrance, passwords, namesAskedFor })
  serveProjects(service, {
    ...common,
    accounts: new Accounts(database),
    sessions,
    namesAskedFor,
    isSound,
    isOwnConnection: (request) => isOwnConnection(request, settings),
  })
  serveWebsite(service, { ...common, site, sessions, passwords, findOrigin })
  // A plugin of its own, so that the ways of reading bodies it sets up don't reach the routes
  // added above.
  service.register(serveContent, { database, dataFolder, site, isSound })
}
