/*
 * Builds the whole service on one data folder: it locks the folder, opens the database, and
 * connects the routes to the objects they share. Every request passes the host check; those for
 * the API also pass compression and admission, which belong to an inner scope that the app's own
 * files stay out of. On closing, the steps run in reverse, so that the database outlives the last
 * answer and the lock outlives the database.
 */
import { generateKeyPairSync, randomBytes } from 'node:crypto'
import { join } from 'node:path'
import compress from '@fastify/compress'
import cookies from '@fastify/cookie'
import forms from '@fastify/formbody'
import fastify, { type FastifyInstance } from 'fastify'
import { Accounts } from './accounts/Accounts.ts'
import { accountRoutes } from './accounts/accountRoutes.ts'
import { Captchas } from './accounts/Captchas.ts'
import { Entrance } from './accounts/Entrance.ts'
import { LearningPlatforms } from './accounts/LearningPlatforms.ts'
import { LinkedAccounts } from './accounts/LinkedAccounts.ts'
import { linkedAccountRoutes } from './accounts/linkedAccountRoutes.ts'
import { PasswordGuard } from './accounts/PasswordGuard.ts'
import { Sessions } from './accounts/Sessions.ts'
import { appServiceRoutes } from './appServices/appServiceRoutes.ts'
import { FeatureFlags } from './appServices/FeatureFlags.ts'
import { PushMessages } from './appServices/PushMessages.ts'
import { SizedLog } from './appServices/SizedLog.ts'
import { assetRoutes } from './pages/assets.ts'
import { admitRequests } from './requests/admitRequests.ts'
import { countRequests } from './requests/countRequests.ts'
import { ServiceError, sendError } from './ServiceError.ts'
import type { Settings } from './Settings.ts'
import { serveApp } from './serveApp.ts'
import { serveContent } from './serveContent.ts'
import { serveProjects } from './serveProjects.ts'
import { SigninProviders } from './signin/SigninProviders.ts'
import { signinRoutes } from './signin/signinRoutes.ts'
import { Database } from './storage/Database.ts'
import { keepSecret } from './storage/keepSecret.ts'
import { lockFolder } from './storage/lockFolder.ts'

const day = 24 * 60 * 60 * 1000
const logLimit = 10_000_000

const makeKey = () => randomBytes(32).toString('base64url')

/**
 * Only the private key is kept, since the public one can be derived from it.
 */
const makeKeyPair = () =>
  generateKeyPairSync('rsa', {
    modulusLength: 2048,
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  }).privateKey

export function createService({ hosts, dataFolder, appFolder }: Settings): FastifyInstance {
  // requestTimeout is in milliseconds, so a client has five minutes to send a whole request, a
  // piece of an upload included.
  const service = fastify({
    frameworkErrors: sendError,
    requestTimeout: 300_000,
    routerOptions: { ignoreTrailingSlash: true },
  })
  service.setErrorHandler(sendError)
  // Throws rather than answers, so that unknown addresses get the same form of error as everything
  // else.
  service.setNotFoundHandler(async () => {
    throw new ServiceError('NotFoundException', 'There is nothing at this address.')
  })
  const allAnswered = countRequests(service)
  service.addHook('onRequest', async ({ host }) => {
    // Links in answers are built on the whole text, so nothing but a port may follow the name.
    const [, name = ''] = /^([^:]+)(?::\d+)?$/.exec(host) ?? []
    // "localhost:8080" is looked up as "localhost". A text of any other form leaves the name
    // empty.
    if (hosts.includes(name)) return
    throw new ServiceError('BadRequestException', `This service is not called "${host}".`)
  })

  // Comes before the database is opened, so that the folder is already held when its files are
  // first touched.
  const unlock = lockFolder(dataFolder)
  const database = new Database(dataFolder)
  const accounts = new Accounts(database)
  const sessions = new Sessions(database)
  const pushMessages = new PushMessages(database)
  // preClose runs ahead of onClose, which waits for open requests. Closing the messages there
  // would be too late for any request that waits on them.
  service.addHook('preClose', async () => pushMessages.close())
  sessions.endAbandoned()
  // Runs once at the start as well, because a service may not stay up for a whole day. unref lets
  // the process end although the timer is set.
  const cleaning = setInterval(() => sessions.endAbandoned(), day).unref()
  service.addHook('onClose', async () => {
    clearInterval(cleaning)
    // Requests under way may still use the database, so they are awaited before it closes. The
    // lock goes last, when nothing here uses the folder any more.
    await allAnswered()
    database.close()
    unlock()
  })

  service.register(cookies)
  service.register(forms)
  service.register(serveApp, { folder: appFolder })
  // Hooks added in this function hold only for the routes registered inside it.
  service.register(async (service) => {
    // Awaited because the plugin acts on routes as they are added; those registered before it has
    // loaded would not be compressed.
    await service.register(compress, {
      globalDecompression: false,
      encodings: ['gzip'],
      // Small answers would only be slower, and so would all with more effort.
      threshold: 20_000,
      zlibOptions: { level: 1 },
    })
    admitRequests(service, sessions)
    serveProjects(service, { database, accounts, pushMessages, dataFolder })
    service.register(serveContent, { database, dataFolder })
    // The entrance, the password guard and the providers are each made once and passed to several
    // groups of routes, so that these work on the same state.
    const entrance = new Entrance(sessions)
    const passwords = new PasswordGuard()
    const providers = new SigninProviders(database, keepSecret(dataFolder, 'signin.key', makeKey))
    accountRoutes(service, {
      accounts,
      passwords,
      entrance,
      captchas: new Captchas(database),
      partnerKey: keepSecret(dataFolder, 'partner.key', makeKey),
    })
    linkedAccountRoutes(service, {
      database,
      accounts,
      links: new LinkedAccounts(database),
      providers,
      platforms: new LearningPlatforms(database, dataFolder),
      passwords,
      entrance,
    })
    appServiceRoutes(service, {
      accounts,
      flags: new FeatureFlags(database),
      pushMessages,
      errorLog: new SizedLog(join(dataFolder, 'errors.log'), logLimit),
      eventLog: new SizedLog(join(dataFolder, 'events.log'), logLimit),
      permissionsKey: keepSecret(dataFolder, 'permissions.pem', makeKeyPair),
      appKey: keepSecret(dataFolder, 'app.key', makeKey),
    })
    assetRoutes(service)
    service.register(signinRoutes, { entrance, providers })
  })
  // Nothing listens yet. The registered plugins load when the caller starts the service or waits
  // for it to be ready.
  return service
}
