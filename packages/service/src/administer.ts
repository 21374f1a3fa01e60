/*
 * Runs one administration command on a data folder and answers the line to print. The words are
 * checked for a name first, then the folder is prepared and the database opened, and the command
 * works through Accounts or AppServices. Wrong words and unknown names end in a SetupError, and
 * the database is closed either way.
 */
import { randomBytes } from 'node:crypto'
import { Accounts } from './accounts/Accounts.ts'
import { signupErrors } from './accounts/signupRules.ts'
import type { User } from './accounts/User.ts'
import { AppServices } from './appServices/AppServices.ts'
import type { Settings } from './Settings.ts'
import { Database } from './storage/Database.ts'
import { prepareDataFolder } from './storage/prepareDataFolder.ts'
import { SetupError } from './storage/SetupError.ts'

const usage = `What to do:
  user <e-mail address>           make an account and print its password, this once
  moderator <user> on|off         let a user see pending and deleted content, or no longer
  flag <name> on|off              switch a feature of the app
The service may go on running meanwhile.`

function readSwitch(text: string | undefined): boolean {
  if (text === 'on' || text === 'off') return text === 'on'
  throw new SetupError(usage)
}

/**
 * Twelve random bytes make 16 characters of base64url, which has no spaces; with "a1" the password
 * has 18.
 */
async function addUser(accounts: Accounts, email: string): Promise<string> {
  // The letter and the digit keep the rules whatever the rest is.
  const password = `${randomBytes(12).toString('base64url')}a1`
  const details = { email, password, countryCode: 'US', birthDate: '2000-01-01' }
  const errors = signupErrors(details)
  // The e-mail address is the one detail that comes from outside; the others are fixed or made
  // here.
  if (errors.email) throw new SetupError(`${email} is no e-mail address.`)
  const user = await accounts.create({ ...details, country: details.countryCode })
  if (!user) throw new SetupError(`${email} has an account.`)
  return `The user "${user.username}" can log in with the password ${password}`
}

function findUser(accounts: Accounts, name: string): User {
  const user = accounts.find(name)
  if (user) return user
  throw new SetupError(`There is no user "${name}".`)
}

/** Does what the words ask for on a data folder, and answers what to print. */
export async function administer(words: readonly string[], { dataFolder }: Settings): Promise<string> {
  const [command, name, state] = words
  // Comes before the folder is touched, so a call without a name leaves nothing behind.
  if (!name) throw new SetupError(usage)
  prepareDataFolder(dataFolder)
  const database = new Database(dataFolder)
  try {
    const accounts = new Accounts(database)
    switch (command) {
      case 'user':
        // Without "await" the finally block would close the database while the account is still
        // being made.
        return await addUser(accounts, name)
      case 'moderator': {
        const user = findUser(accounts, name)
        // The switch is read before the permission is set, so a missing or misspelt state changes
        // nothing.
        accounts.setPermission(user, 'PENDING_AND_DELETED_CONTENT_VIEW', readSwitch(state))
        return `${user.username} is ${state === 'on' ? 'a' : 'no'} moderator now.`
      }
      case 'flag':
        if (new AppServices(database).setFlag(name, readSwitch(state))) return `${name} is ${state} now.`
        throw new SetupError(`There is no flag "${name}".`)
      default:
        throw new SetupError(usage)
    }
  } finally {
    database.close()
  }
}
