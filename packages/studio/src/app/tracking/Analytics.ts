import type { AppSettings } from '@quavella/qv_api_client/contract/appServices'

/** An outside service that counts how the app is used, if the settings name one. */
export class Analytics {
  private readonly url: string | undefined
  private userProperties: Readonly<Record<string, string>> = {}

  constructor({ appSettings }: { appSettings: Pick<AppSettings, 'analyticsUrl'> }) {
    this.url = appSettings.analyticsUrl ?? undefined
  }

  logEvent(name: string, parameters: Readonly<Record<string, string>> = {}): void {
    if (!this.url) return
    navigator.sendBeacon(this.url, JSON.stringify({ name, parameters, userProperties: this.userProperties }))
  }

  setUserProperty(name: string, value: string): void {
    this.userProperties = { ...this.userProperties, [name]: value }
  }

  /** Forgets the user. */
  reset(): void {
    this.userProperties = {}
  }
}
