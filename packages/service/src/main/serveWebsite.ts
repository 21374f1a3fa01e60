/*
 * Adds the pages for texts, accounts, projects and messages, along with their assets. Sessions,
 * password guard and push messages come from the caller, because the API works with the same ones,
 * while the stores made here rest on the shared database. Mail goes through one outbox that opens
 * when the service listens and closes as it begins to stop. Each limit made here belongs to a
 * single group of pages.
 */
import { join } from 'node:path'
import { hour, minute } from '@quavella/qutils/durations'
import type { FastifyInstance } from 'fastify'
import { Accounts } from '../accounts/Accounts.ts'
import { Outbox } from '../accounts/Outbox.ts'
import type { PasswordGuard } from '../accounts/PasswordGuard.ts'
import { PasswordResets } from '../accounts/PasswordResets.ts'
import type { Sessions } from '../accounts/Sessions.ts'
import { SizedLog } from '../appServices/SizedLog.ts'
import { Invites } from '../collaboration/Invites.ts'
import { Conversations } from '../messages/Conversations.ts'
import type { PushMessages } from '../messages/PushMessages.ts'
import { assetRoutes } from '../pages/assets.ts'
import { addPages, type Site } from '../pages/showing.ts'
import { Folders } from '../projects/Folders.ts'
import { Projects } from '../projects/Projects.ts'
import { AttemptLimit } from '../requests/AttemptLimit.ts'
import { readChoices } from '../settings/readChoices.ts'
import { LinkedAccounts } from '../signin/LinkedAccounts.ts'
import type { Database } from '../storage/Database.ts'
import { accountPages } from '../website/accountPages.ts'
import { messagePages } from '../website/messagePages.ts'
import { projectPages } from '../website/projectPages.ts'
import { textPages } from '../website/textPages.ts'

const logLimit = 10_000_000

interface Parts {
  readonly site: Site
  readonly database: Database
  readonly dataFolder: string
  readonly sessions: Sessions
  readonly passwords: PasswordGuard
  readonly pushMessages: PushMessages
  /** The web origin of the service itself. */
  readonly findOrigin: () => string
}

/** The pages for browsers, which the app shows in a frame as well. */
export function serveWebsite(service: FastifyInstance, parts: Parts) {
  const { site, database, dataFolder, sessions, passwords, pushMessages, findOrigin } = parts
  const accounts = new Accounts(database)
  const projects = new Projects(database)
  // The mail server is looked up when the outbox asks for it, not at this point of the start.
  const outbox = new Outbox(join(dataFolder, 'outbox'), () => readChoices(dataFolder).mailServer)
  // A service that only gets injected requests never listens, so its outbox stays shut. The hook
  // doesn't wait for the opening, which therefore can't hold up the start.
  service.addHook('onListen', async () => void outbox.open())
  service.addHook('preClose', async () => outbox.close())

  assetRoutes(service)
  addPages(service, textPages, {
    site,
    opinions: new SizedLog(join(dataFolder, 'opinions.log'), logLimit),
    sent: new AttemptLimit({ most: 20, within: hour }),
  })
  // The origin is passed as a function since the port may still be unknown here. Two separate
  // limits apply to mails, 5 and 100 an hour.
  addPages(service, accountPages, {
    site,
    accounts,
    sessions,
    passwords,
    resets: new PasswordResets(database),
    links: new LinkedAccounts(database),
    outbox,
    findOrigin,
    mails: new AttemptLimit({ most: 5, within: hour }),
    mailsFromNetwork: new AttemptLimit({ most: 100, within: hour }),
  })
  // The invites get the same Projects as the pages.
  addPages(service, projectPages, {
    site,
    projects,
    folders: new Folders(database),
    invites: new Invites(database, projects),
  })
  // 100 in five minutes comes to 20 a minute on average, but they may also come all at once.
  addPages(service, messagePages, {
    site,
    accounts,
    conversations: new Conversations(database),
    pushMessages,
    written: new AttemptLimit({ most: 100, within: 5 * minute }),
  })
}
