/*
 * Answers the calls that let people in through an account held elsewhere. Three of the calls tell
 * whether such an account is linked to a user yet, and the others sign somebody in through
 * entrance. A provider's token is turned into a provider account, which links then maps to a user;
 * a launch gets its person from platforms instead. A token is spent with useUp only once the
 * sign-in is sure to have a user or is about to make one, so an attempt refused before that leaves
 * it usable.
 */
import { accountCalls as calls } from '@quavella/qv_api_client/contract/account'
import type { SigninProvider } from '@quavella/qv_api_client/contract/fields'
import type { FastifyRequest } from 'fastify'
import type { Accounts } from '../accounts/Accounts.ts'
import type { Entrance } from '../accounts/Entrance.ts'
import type { PasswordGuard } from '../accounts/PasswordGuard.ts'
import { signupErrors } from '../accounts/signupRules.ts'
import type { User } from '../accounts/User.ts'
import { answering } from '../requests/answering.ts'
import { refuse } from '../requests/read.ts'
import { ServiceError } from '../requests/ServiceError.ts'
import type { Database } from '../storage/Database.ts'
import type { LearningPlatforms } from './LearningPlatforms.ts'
import type { LinkedAccounts } from './LinkedAccounts.ts'
import type { ProviderAccount, SigninProviders } from './SigninProviders.ts'

interface LinkedAccountParts {
  readonly database: Database
  readonly accounts: Accounts
  readonly links: LinkedAccounts
  readonly providers: SigninProviders
  readonly platforms: LearningPlatforms
  readonly passwords: PasswordGuard
  readonly entrance: Entrance
}

const toAnybody = answering<LinkedAccountParts>({ bodyLimit: 65_536, config: { access: 'anybody' } })

/** Sign in people who are known elsewhere: at a provider, or on a learning platform. */
export const linkedAccountRoutes = [
  toAnybody(calls.signupByProvider, async ({ providerName, userId }, _request, { links }) =>
    doesExist({ provider: providerName, id: userId }, links),
  ),

  toAnybody(calls.signupByApple, async ({ jwt }, _request, { links, providers }) =>
    doesExist(present(providers.readIdentity('apple', 'app', jwt)), links),
  ),

  toAnybody(calls.signupByMicrosoft, async ({ code }, _request, { links, providers }) =>
    doesExist(open('microsoft', code, providers), links),
  ),

  toAnybody(calls.tokenLogin, async ({ type, token }, request, { links, providers, entrance }, reply) => {
    // Finding the user comes before useUp: somebody without a link gets LoginRequiredException
    // while the token stays unspent, and the same token can then go to providerSignup.
    const user = links.find(type, open(type, token, providers).id)
    if (!user) throw new ServiceError('LoginRequiredException', 'Nobody signs in with this account yet.')
    providers.useUp(token)
    entrance.signInFromElsewhere(request, reply, user)
    return {}
  }),

  toAnybody(calls.providerSignup, async (sent, request, parts, reply) => {
    const { database, accounts, links, providers, entrance } = parts
    const { type, token, merge_password, countryCode, birthDate } = sent
    refuse(signupErrors({ countryCode, birthDate }))
    // Runs inside the transaction below. An owner who has proven the password gets the new link;
    // without one a user is added, and a falsy result from add is reported as an address conflict.
    const signUp = (account: ProviderAccount, owner: User | undefined): User => {
      const { id, email, name } = account
      const user = owner ?? accounts.add({ email, name, country: countryCode, birthDate })
      if (!user) throw new ServiceError('AccountMergeException', 'There is an account with this address.')
      links.link(type, id, user)
      console.log(`User ${user.id} has signed up with ${type}.`)
      return user
    }
    const account = open(type, token, providers)
    // An account that is linked already skips the password question. The check is awaited here,
    // ahead of the transaction, whose callback is synchronous.
    const owner = links.find(type, account.id) ?? (await findOwner(account, merge_password, request, parts))
    const user = database.transaction(() => {
      // It may have been used while the password was checked.
      open(type, token, providers)
      providers.useUp(token)
      // Looks for the link again, because another token for the same account may have finished
      // signing up during the password check. That user then wins, and no second one is added.
      return links.find(type, account.id) ?? signUp(account, owner)
    })
    entrance.signInFromElsewhere(request, reply, user)
    return {}
  }),

  toAnybody(calls.launch, async ({ type }, request, parts, reply) => {
    const { database, accounts, links, platforms, entrance } = parts
    const { user: student, name, path } = platforms.accept(type, request.body)
    // The prefix keeps a platform's student numbers apart from provider accounts in the same table
    // of links: student 1 of a platform is not account 1 of a provider.
    const issuer = `lms/${type}`
    const user =
      links.find(issuer, student) ??
      database.transaction(() => {
        const added = accounts.add({ name, country: '', birthDate: '' }) as User
        links.link(issuer, student, added)
        return added
      })
    entrance.signInFromElsewhere(request, reply, user)
    reply.header('Location', new URL(path, request.origin).href)
    return {}
  }),
]

/**
 * The routes above may use this constant and open before their declarations, since the handlers
 * run only after the module has loaded.
 */
const doesExist = ({ provider, id }: Pick<ProviderAccount, 'provider' | 'id'>, links: LinkedAccounts) => ({
  userExists: links.find(provider, id) !== undefined,
})

const open = (provider: SigninProvider, token: string, providers: SigninProviders): ProviderAccount =>
  present(providers.findGranted(provider, token))

/**
 * Turns a missing account into one and the same refusal, so callers needn't tell an expired token
 * from a spent one.
 */
function present(account: ProviderAccount | undefined): ProviderAccount {
  if (account) return account
  throw new ServiceError('LoginRequiredException', 'This sign-in is too old, or has been used.')
}

/** The user who has the address already, once they have shown that it is theirs. */
async function findOwner(
  { email }: ProviderAccount,
  password: string | undefined,
  request: FastifyRequest,
  { accounts, passwords, entrance }: LinkedAccountParts,
): Promise<User | undefined> {
  const owner = accounts.find(email)
  if (!owner) return undefined
  // Only undefined counts as no password given; an empty string goes on to the check and is judged
  // there.
  if (password === undefined) {
    throw new ServiceError('AccountMergeException', 'There is an account with this address.')
  }
  const isRight = await passwords.isRight({
    network: request.network,
    name: owner.username,
    password,
    // Handed over as a function, so the guard decides whether and when the hash is read.
    readHash: () => accounts.passwordOf(owner),
    device: entrance.findDevice(request, owner),
  })
  if (isRight) return owner
  // Must throw and not return undefined: undefined means that nobody has the address, and signUp
  // would then go on to add a new user.
  throw new ServiceError('AccessDeniedException', 'This is not the password of the account.')
}
