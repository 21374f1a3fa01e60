/*
 * Gives four groups of routes what they work with: accounts, linked accounts, sign-in pages and
 * services for the apps. One Accounts serves three of the groups and one SigninProviders two. The
 * guard and the limit that come in from the caller are shared with other routes, whereas those
 * made here count for their own group alone. Keys come from the data folder by file name, with a
 * function that can make one.
 */
import { generateKeyPairSync, randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { hour } from '@quavella/qutils/durations'
import type { FastifyInstance } from 'fastify'
import { Accounts } from '../accounts/Accounts.ts'
import { accountRoutes } from '../accounts/accountRoutes.ts'
import { Captchas } from '../accounts/Captchas.ts'
import type { Entrance } from '../accounts/Entrance.ts'
import { PasswordGuard } from '../accounts/PasswordGuard.ts'
import { appServiceRoutes } from '../appServices/appServiceRoutes.ts'
import { FeatureFlags } from '../appServices/FeatureFlags.ts'
import { SizedLog } from '../appServices/SizedLog.ts'
import { FirstSong } from '../FirstSong.ts'
import { Conversations } from '../messages/Conversations.ts'
import type { PushMessages } from '../messages/PushMessages.ts'
import { drawWindow } from '../pages/drawDocument.ts'
import { addPages } from '../pages/showing.ts'
import { AttemptLimit } from '../requests/AttemptLimit.ts'
import { addRoutes } from '../requests/answering.ts'
import { LearningPlatforms } from '../signin/LearningPlatforms.ts'
import { LinkedAccounts } from '../signin/LinkedAccounts.ts'
import { linkedAccountRoutes } from '../signin/linkedAccountRoutes.ts'
import { SigninProviders } from '../signin/SigninProviders.ts'
import { signinRoutes } from '../signin/signinRoutes.ts'
import type { Database } from '../storage/Database.ts'
import { keepSecret } from '../storage/keepSecret.ts'

/**
 * Holds for each log by itself, not for errors and events together.
 */
const logLimit = 10_000_000

/**
 * 32 bytes make 43 characters, as base64url holds 6 bits in each and adds no padding.
 */
const makeKey = () => randomBytes(32).toString('base64url')

/**
 * Answers the private key alone, since the public one can be derived from it and one file is then
 * enough.
 */
const makeKeyPair = () =>
  generateKeyPairSync('rsa', {
    modulusLength: 2048,
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  }).privateKey

interface Parts {
  readonly database: Database
  readonly dataFolder: string
  readonly entrance: Entrance
  readonly passwords: PasswordGuard
  readonly pushMessages: PushMessages
  /** By the visitor's network. */
  readonly namesAskedFor: AttemptLimit
}

/** People, the ways in which they come, and what their apps tell and ask. */
export function serveAccounts(service: FastifyInstance, parts: Parts) {
  const { database, dataFolder, entrance, passwords, pushMessages, namesAskedFor } = parts
  // The Accounts made elsewhere for content and website get no FirstSong; this one does.
  const accounts = new Accounts(database, new FirstSong(database, dataFolder))
  const providers = new SigninProviders(database, keepSecret(dataFolder, 'signin.key', makeKey))

  // The sign-ups here and the new accounts of the sign-in pages are counted apart, so 100 of one
  // leave the 100 of the other untouched.
  addRoutes(service, accountRoutes, {
    accounts,
    passwords,
    entrance,
    captchas: new Captchas(database),
    partnerKey: keepSecret(dataFolder, 'partner.key', makeKey),
    namesAskedFor,
    signups: new AttemptLimit({ most: 100, within: hour }),
  })
  addRoutes(service, linkedAccountRoutes, {
    database,
    accounts,
    links: new LinkedAccounts(database),
    providers,
    platforms: new LearningPlatforms(database, dataFolder),
    passwords,
    entrance,
  })
  // These pages have a guard of their own, so what happens here doesn't count with the guard that
  // the API and the website share. Their frame is the plain window, not that of the website.
  addPages(service, signinRoutes, {
    site: { entrance, frame: drawWindow },
    dataFolder,
    providers,
    passwords: new PasswordGuard(),
    newAccounts: new AttemptLimit({ most: 100, within: hour }),
  })
  // The permissions key is an RSA key in PEM form, unlike the others, so it needs the other maker.
  addRoutes(service, appServiceRoutes, {
    dataFolder,
    accounts,
    flags: new FeatureFlags(database),
    conversations: new Conversations(database),
    pushMessages,
    errorLog: new SizedLog(join(dataFolder, 'errors.log'), logLimit),
    eventLog: new SizedLog(join(dataFolder, 'events.log'), logLimit),
    permissionsKey: keepSecret(dataFolder, 'permissions.pem', makeKeyPair),
    appKey: keepSecret(dataFolder, 'app.key', makeKey),
  })
}
