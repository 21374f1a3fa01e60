/*
 * Carries out the commands of an administrator on a data folder and answers with the text to
 * print. administer opens the database itself, picks the work by the first word and closes the
 * database whatever happens; addFirstUser does the same for a folder without accounts. Wrong
 * words, unknown names and taken addresses end in a SetupError whose message is meant for the
 * person at the keyboard.
 */
import { randomBytes } from 'node:crypto'
import { day } from '@quavella/qutils/durations'
import { Accounts } from '../accounts/Accounts.ts'
import { signupErrors } from '../accounts/signupRules.ts'
import type { User } from '../accounts/User.ts'
import { FeatureFlags } from '../appServices/FeatureFlags.ts'
import { FirstSong } from '../FirstSong.ts'
import { Journal } from '../journal/Journal.ts'
import { Mixes } from '../mixes/Mixes.ts'
import { Projects } from '../projects/Projects.ts'
import { originOf, type Settings } from '../settings/Settings.ts'
import { SetupError } from '../settings/SetupError.ts'
import { LearningPlatforms } from '../signin/LearningPlatforms.ts'
import { Database } from '../storage/Database.ts'
import { prepareDataFolder } from '../storage/prepareDataFolder.ts'
import { readPublicOrigin } from '../storage/publicOrigin.ts'

const usage = `What to do:
  user <e-mail address>           make an account and print its password, this once
  pair <user> <user>              make a project that two share; an e-mail address without an account gets one
  moderator <user> on|off         let a user see pending and deleted content, or no longer
  flag <name> on|off              switch a feature of the app
  launch <platform> <student>     print a link by which a student of a learning platform comes in
  mixes <days>                    delete the mixes that nobody has wanted to hear for so long
The service may go on running meanwhile.`

function readSwitch(text: string | undefined): boolean {
  // A missing word and other spellings such as 'ON' are errors, so that a typing mistake does not
  // count as off.
  if (text === 'on' || text === 'off') return text === 'on'
  throw new SetupError(usage)
}

/**
 * Prepares the details without storing anything, so a caller can check several addresses before it
 * makes the first account. Twelve random bytes give 16 characters, 18 with the ending.
 */
const newUser = (email: string) => {
  // The letter and the digit keep the rules whatever the rest is.
  const password = `${randomBytes(12).toString('base64url')}a1`
  const details = { email, password, countryCode: 'US', birthDate: '2000-01-01' }
  if (signupErrors(details).email) throw new SetupError(`${email} is no e-mail address.`)
  return { ...details, country: details.countryCode }
}

async function addUser(accounts: Accounts, details: ReturnType<typeof newUser>): Promise<string> {
  const user = await accounts.create(details)
  // Accounts.create answers with no user when the address is taken; the password made for it is
  // then not shown.
  if (!user) throw new SetupError(`${details.email} has an account.`)
  return `The user "${user.username}" can log in with the password ${details.password}`
}

/** Makes somebody to log in as when nobody has an account yet, and tells how. */
export async function addFirstUser({ dataFolder }: Settings): Promise<string | undefined> {
  const database = new Database(dataFolder)
  try {
    const accounts = new Accounts(database, new FirstSong(database, dataFolder))
    // The await matters: without it the finally block would close the database while the account
    // is still being made.
    return accounts.isEmpty ? await addUser(accounts, newUser('musician@example.org')) : undefined
  } finally {
    database.close()
  }
}

/** As a learning platform would send the student here; its secret is made with the first link. */
function makeLaunchLink(settings: Settings, database: Database, platform: string, user: string) {
  if (!/^[\w-]+$/.test(platform)) throw new SetupError('The name of a platform has only letters and digits.')
  const launch = { user, name: user, path: '/home/creator/projects' }
  const token = new LearningPlatforms(database, settings.dataFolder).launch(platform, launch)
  const sessionData = JSON.stringify({ loginType: platform, token })
  // An origin stored in the data folder goes before the one that follows from the settings.
  const origin = readPublicOrigin(settings.dataFolder) ?? originOf(settings)
  return `Good for ten minutes, once:\n${origin}/app/launch?${new URLSearchParams({ sessionData })}`
}

async function addPair(database: Database, accounts: Accounts, names: readonly string[]): Promise<string> {
  // All of them are checked before the first password is made known.
  const strangers = names.filter((name) => !accounts.find(name)).map(newUser)
  const lines: string[] = []
  for (const details of strangers) lines.push(await addUser(accounts, details))
  // Looked up again because the strangers have accounts by now. The order of the names is kept, so
  // the first one becomes the owner.
  const [owner, other] = names.map((name) => findUser(accounts, name)) as [User, User]
  const project = {
    id: randomBytes(16).toString('base64url'),
    title: `${owner.username} & ${other.username}`,
  }
  // Project, membership and the first journal entry come into being together or not at all.
  // Accounts made above stay even when this fails.
  database.transaction(() => {
    const projects = new Projects(database)
    projects.create(project.id, project.title, owner)
    projects.join(project.id, other.id, '')
    new Journal(database).begin(project.id, owner, '[]')
  })
  return [...lines, `Both have the project "${project.title}" now.`].join('\n')
}

function findUser(accounts: Accounts, name: string): User {
  const user = accounts.find(name)
  if (user) return user
  throw new SetupError(`There is no user "${name}".`)
}

/** Does what the words ask for on a data folder, and answers what to print. */
export async function administer(words: readonly string[], settings: Settings): Promise<string> {
  const [command, name, state] = words
  // The commands all need at least one word after them, so this is checked once for all.
  if (!name) throw new SetupError(usage)
  prepareDataFolder(settings.dataFolder)
  const database = new Database(settings.dataFolder)
  try {
    const accounts = new Accounts(database, new FirstSong(database, settings.dataFolder))
    switch (command) {
      case 'user':
        return await addUser(accounts, newUser(name))
      case 'pair':
        if (!state || state === name) throw new SetupError(usage)
        return await addPair(database, accounts, [name, state])
      case 'moderator': {
        const user = findUser(accounts, name)
        // readSwitch throws for anything but on and off before the permission is changed, so the
        // message below can rely on the state.
        accounts.setPermission(user, 'PENDING_AND_DELETED_CONTENT_VIEW', readSwitch(state))
        return `${user.username} is ${state === 'on' ? 'a' : 'no'} moderator now.`
      }
      case 'flag': {
        const flags = new FeatureFlags(database)
        // set answers false for a name that is no flag; the error then lists the names there are.
        if (flags.set(name, readSwitch(state))) return `${name} is ${state} now.`
        const names = Object.keys(flags.all()).join(', ')
        throw new SetupError(`There is no flag "${name}". There are: ${names}.`)
      }
      case 'launch':
        if (!state) throw new SetupError(usage)
        return makeLaunchLink(settings, database, name, state)
      case 'mixes': {
        // One to five digits keep out signs, fractions and huge numbers. For '30' the limit is the
        // present time less 30 days, for '0' it is now.
        if (!/^\d{1,5}$/.test(name)) throw new SetupError(usage)
        const mixes = new Mixes(database, settings.dataFolder)
        const count = await mixes.archive(Date.now() - Number(name) * day)
        return `Mixes deleted: ${count}. Each is made again when somebody wants to hear it.`
      }
      default:
        throw new SetupError(usage)
    }
  } finally {
    database.close()
  }
}
