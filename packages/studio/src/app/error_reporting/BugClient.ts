import { encodeJson } from '@quavella/qutils/json'
import { appServiceCalls, type UsageEvent, usageEvents } from '@quavella/qv_api_client/contract/appServices'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'

/** Tells the service what went wrong, and how the app is used. */
export class BugClient extends ServiceApi {
  /** `os` describes the device; the app has been running for `uptime` seconds. */
  async reportBug1(report: { version: string; message: string; os: string; uptime: number }): Promise<void> {
    await this.send(appServiceCalls.reportBug, { ...report, severity: 'ERROR', details: null })
  }

  /** With `keepalive` the events arrive even if the page goes away meanwhile. */
  async logEvents2nb(events: readonly UsageEvent[], { keepalive = false } = {}): Promise<void> {
    await this.send(
      appServiceCalls.logEvents,
      {},
      { sendData: encodeJson(usageEvents.write(events)), keepalive },
    )
  }
}
