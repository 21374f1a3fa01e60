import type { AppSettings } from '@quavella/qv_api_client/contract/appServices'
import type { UserClient } from '../user/UserClient.ts'

interface Needs {
  readonly appSettings: Pick<AppSettings, 'marketingUrl'>
  readonly userClient: Pick<UserClient, 'getMeForPartner1'>
}

/** An outside service that writes to users, if the settings name one. */
export class BrazeService {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  /** Tells it who is signed in, under a name that only it knows. */
  async enable(): Promise<void> {
    const { appSettings, userClient } = this.needs
    if (!appSettings.marketingUrl) return
    const { encryptedPartnerUid, email } = await userClient.getMeForPartner1('braze')
    navigator.sendBeacon(appSettings.marketingUrl, JSON.stringify({ userId: encryptedPartnerUid, email }))
  }
}
