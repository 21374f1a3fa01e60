/*
 * Gathers usage events in memory and sends them in batches, every 20 seconds and also when the
 * page is hidden or the service disposed of. An event gets its time and the open project when it
 * is logged, not when it is sent. A batch that fails goes back to the front of the queue, until
 * too many have failed in a row. Calls to the outside analytics bypass that queue. `init` should
 * be done before an app opening, login or sign-up is logged, because the device description is
 * empty until then.
 */
import { type StorageApi, StorageKey } from '@quavella/acp/storage/StorageApi'
import { encoded, flag, optional, record } from '@quavella/qutils/codecs'
import { ignored } from '@quavella/qutils/promises'
import type { UsageEvent } from '@quavella/qv_api_client/contract/appServices'
import type { DeviceService } from '../device/DeviceService.ts'
import type { BugClient } from '../error_reporting/BugClient.ts'
import { readReactNativeAsyncStorage } from '../navigation/previous_app/readReactNativeAsyncStorage.ts'
import type { Analytics } from './Analytics.ts'

interface Details {
  readonly action?: string | undefined
  readonly label?: string | undefined
  readonly value?: number | undefined
  /** JSON. */
  readonly data?: string | undefined
}

interface QueuedEvent extends Details {
  readonly category: string
  readonly time: number
  readonly projectId: string | undefined
}

/** In milliseconds. */
const flushInterval = 20_000
/** After more failures in a row nobody listens any more. */
const failureLimit = 30

/** What the previous generation of the app remembered, as far as it matters here. */
const previousState = encoded(record({ appHasBeenUsed: optional(encoded(flag)) }))

const hasBeenUsedKey = new StorageKey('appHasBeenUsed')

interface Needs {
  readonly analytics: Pick<Analytics, 'logEvent'>
  readonly bugClient: Pick<BugClient, 'logEvents2nb'>
  readonly deviceService: Pick<DeviceService, 'deviceInfo' | 'appVersionForReporting'>
  readonly preferences: StorageApi<string>
}

/** Collects what people do with the app, and tells the service now and then. */
export class TrackingService {
  /** The project that is open in the studio. */
  projectId: string | undefined
  private readonly needs: Needs
  private queue: readonly QueuedEvent[] = []
  private failures = 0
  private deviceDescription = ''
  private timer: ReturnType<typeof setInterval> | undefined

  constructor(needs: Needs) {
    this.needs = needs
  }

  async init(): Promise<void> {
    this.logFirebaseEvent('app_launch')
    // Not awaited, so that reading the preferences and the previous app's database does not hold
    // up the timer.
    void ignored(this.trackFirstUseOnDevice())
    this.deviceDescription = await this.needs.deviceService.deviceInfo()
    this.timer = setInterval(() => this.flushEvents(), flushInterval)
    document.addEventListener('visibilitychange', this.flushWhenHidden)
  }

  logEvent(category: string, details: Details = {}): void {
    // After the 31st failure in a row new events are dropped. What is still queued gets another
    // try, and if that succeeds, the count returns to 0 and logging resumes.
    if (this.failures > failureLimit) return
    const event = { ...details, category, time: Date.now(), projectId: this.projectId }
    this.queue = [...this.queue, event]
  }

  /** For the outside analytics alone. */
  logFirebaseEvent(name: string): void {
    this.needs.analytics.logEvent(name)
  }

  logAppOpen(): void {
    this.needs.analytics.logEvent('app_open')
    this.logEvent('Open App', this.describeApp())
  }

  logLogin(method: string): void {
    this.needs.analytics.logEvent('login', { method })
    this.logEvent('Login', this.describeApp())
  }

  logSignup(method: string): void {
    this.needs.analytics.logEvent('sign_up', { method })
    this.logEvent('Sign up method', { action: method })
    this.logEvent('Signed up', this.describeApp())
  }

  /** Sends what has been collected. It never fails: what did not arrive is sent with the next events. */
  async flushEvents({ keepalive = false } = {}): Promise<void> {
    const events = this.queue
    if (events.length === 0) return
    // Emptied before the request starts: events logged meanwhile gather in a new queue, and a
    // second flush cannot send the same batch again.
    this.queue = []
    try {
      await this.needs.bugClient.logEvents2nb(events.map(toUsageEvent), { keepalive })
      this.failures = 0
    } catch {
      // Looks at the count before this failure is added. Failures 1 to 31 put their events back;
      // the 32nd gives its batch up and stops the timer.
      const isHopeless = this.failures > failureLimit
      if (isHopeless) clearInterval(this.timer)
      else this.queue = [...events, ...this.queue]
      this.failures++
    }
  }

  dispose(): void {
    clearInterval(this.timer)
    // Works because `flushWhenHidden` is a field that holds one and the same function; a new arrow
    // function here would remove nothing.
    document.removeEventListener('visibilitychange', this.flushWhenHidden)
    void this.flushEvents({ keepalive: true })
  }

  /** A hidden page may never come back. */
  private readonly flushWhenHidden = () => {
    if (document.hidden) void this.flushEvents({ keepalive: true })
  }

  private describeApp(): Details {
    return { action: this.deviceDescription, label: this.needs.deviceService.appVersionForReporting }
  }

  private async trackFirstUseOnDevice(): Promise<void> {
    const { preferences } = this.needs
    if ((await preferences.read(hasBeenUsedKey)) === 'true') return
    // Whoever used the previous app on this device is not new. Its state holds the flag as JSON
    // within JSON, such as {"appHasBeenUsed":"true"}.
    const previous = previousState.read((await readReactNativeAsyncStorage('persist:rnstudio')) ?? '{}')
    // Stored before the event is logged: if writing fails, nothing is logged and the next start
    // tries again.
    await preferences.write(hasBeenUsedKey, 'true')
    if (!previous.appHasBeenUsed) this.logEvent('First use on device')
  }
}

/**
 * The position in the tuple gives each value its meaning. Time is sent as an age in milliseconds,
 * so an event logged 5 seconds before sending has -5000, worked out anew at each attempt. A clock
 * that was set back would give a positive number, which becomes 0.
 */
const toUsageEvent = ({ category, action, label, value, data, time, projectId }: QueuedEvent): UsageEvent => [
  category,
  action,
  label,
  value,
  data,
  Math.min(0, time - Date.now()),
  projectId,
]
