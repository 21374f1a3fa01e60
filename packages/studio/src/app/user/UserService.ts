import type { AppSettings } from '@quavella/qv_api_client/contract/appServices'
import type { User1 } from '@quavella/qv_api_client/users/User1'
import type { UserClient } from './UserClient.ts'

interface Needs {
  readonly appSettings: Pick<AppSettings, 'staffEmailDomain'>
  readonly errorReportingService: { reportException(error: unknown, message: string): void }
  readonly userClient: Pick<UserClient, 'getMe1'>
}

/** Knows who is signed in and what they may do. It asks the service each time. */
export class UserService {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  /** None when nobody is signed in. */
  currentUser(): Promise<User1 | undefined> {
    return this.needs.userClient.getMe1()
  }

  /** False also when the service cannot be asked. */
  hasFeature(name: string): Promise<boolean> {
    return this.check((user) => hasFeature(user, name), `Failed to check feature flag: ${name}`)
  }

  isNativeStudioAllowed(): Promise<boolean> {
    return this.check(
      (user) => hasFeature(user, 'allowNativeStudio') || this.isStaff(user),
      'Failed to check native studio feature flag',
    )
  }

  /** Whether it is one of those who make the app. */
  isQuavellaUser(): Promise<boolean> {
    return this.currentUser().then(
      (user) => this.isStaff(user),
      () => false,
    )
  }

  private async check(test: (user: User1 | undefined) => boolean, failure: string): Promise<boolean> {
    try {
      return test(await this.currentUser())
    } catch (error) {
      this.needs.errorReportingService.reportException(error, failure)
      return false
    }
  }

  private isStaff(user: User1 | undefined): boolean {
    const isOurs = (user?.email ?? '').endsWith(this.needs.appSettings.staffEmailDomain)
    return isOurs && user?.activated === true
  }
}

const hasFeature = (user: User1 | undefined, name: string): boolean => user?.features?.includes(name) ?? false
