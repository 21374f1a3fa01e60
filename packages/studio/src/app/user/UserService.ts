import type { AppSettings } from '@quavella/qv_api_client/contract/appServices'
import type { User1 } from '@quavella/qv_api_client/users/User1'
import type { SessionCookies } from '../client/SessionCookies.ts'
import type { UserClient } from './UserClient.ts'

interface Needs {
  /** Who the user is need not wait for them. */
  readonly getAppSettings: () => Promise<Pick<AppSettings, 'staffEmailDomain'>>
  readonly sessionCookies: SessionCookies
  readonly userClient: Pick<UserClient, 'getMe1'>
}

/**
 * Knows who is signed in and what they may do. It asks the service once, until somebody signs in or out. Without an
 * answer all of it fails: that says nothing of what somebody may do, and the next one to ask may learn it.
 */
export class UserService {
  private readonly needs: Needs
  private known: { readonly userId: string; readonly user: Promise<User1 | undefined> } | undefined

  constructor(needs: Needs) {
    this.needs = needs
  }

  /** None when nobody is signed in. */
  async currentUser(): Promise<User1 | undefined> {
    const { userId } = this.needs.sessionCookies
    if (userId !== this.known?.userId) this.known = userId === undefined ? undefined : this.ask(userId)
    return this.known?.user
  }

  async hasFeature(name: string): Promise<boolean> {
    return (await this.currentUser())?.features?.includes(name) ?? false
  }

  async isNativeStudioAllowed(): Promise<boolean> {
    return (await this.hasFeature('allowNativeStudio')) || this.isQuavellaUser()
  }

  /** Whether it is one of those who make the app. */
  async isQuavellaUser(): Promise<boolean> {
    const { email = '', activated } = (await this.currentUser()) ?? {}
    const { staffEmailDomain } = await this.needs.getAppSettings()
    return email.endsWith(staffEmailDomain) && activated === true
  }

  private ask(userId: string) {
    const known = { userId, user: this.needs.userClient.getMe1() }
    const forget = () => {
      if (this.known === known) this.known = undefined
    }
    // The browser may take somebody for a user whose session has ended. They can sign in again.
    known.user.then((user) => user ?? forget(), forget)
    return known
  }
}
