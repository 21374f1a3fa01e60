import { day } from '@quavella/qutils/durations'
import type { JsonObject } from '@quavella/qutils/json'
import type { FlagName } from '@quavella/qv_api_client/contract/appServices'
import type { StudioUserDetails1 } from '@quavella/qv_api_client/users/User1'
import type { UserClient } from '../user/UserClient.ts'
import type { FidelioSdk } from './FidelioSdk.ts'
import type { SecretService } from './SecretService.ts'

/** What may decide whether somebody gets a feature. */
export function describeUser({ user, experimentSessionId }: StudioUserDetails1): JsonObject {
  const { id, created, locale, country, roles = [] } = user ?? {}
  return {
    user_id: String(id ?? ''),
    educational_account_id: String(user?.educationalAccountMembership?.account?.id ?? ''),
    educational: user?.educational ?? false,
    experiment_session_id: experimentSessionId ?? '',
    signup_date: created?.toISOString().slice(0, 10) ?? '',
    days_since_signup: created ? Math.floor((Date.now() - created.getTime()) / day) : 0,
    quavellaper: roles.includes('quavellaper'),
    mobile: false,
    locale: locale ?? 'en',
    country: country?.code ?? '',
    operating_system: 'android',
  }
}

interface Needs {
  readonly fidelioSdk: FidelioSdk
  readonly secretService: SecretService
  readonly userClient: Pick<UserClient, 'getUserDetails1'>
}

/** Says which features are switched on for the user. */
export class ExperimentationService {
  private readonly needs: Needs
  /** For tests and comparisons: `?disableExperiment=1` in the address that opens the app. */
  private readonly isDisabled = !!new URLSearchParams(location.search).get('disableExperiment')

  constructor(needs: Needs) {
    this.needs = needs
  }

  /** Asks anew, for whoever is signed in now. */
  async refresh(): Promise<void> {
    if (this.isDisabled) return
    const { fidelioSdk, secretService, userClient } = this.needs
    const [apiKey, details] = await Promise.all([
      secretService.get('fidelio', 'api_key'),
      userClient.getUserDetails1(),
    ])
    if (apiKey) await fidelioSdk.fetchAndActivate(apiKey, describeUser(details))
  }

  /** As of the last refresh; before the first one everything is off. */
  getBool(key: `${FlagName}.enabled`): boolean {
    return !this.isDisabled && this.needs.fidelioSdk.getBool(key)
  }
}
