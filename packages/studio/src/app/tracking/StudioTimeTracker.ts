/*
 * Counts the seconds in which the studio is on screen, ten at a time, and stores the tally after
 * each counted tick so that it survives a restart. Some ticks also report: the new seconds then
 * move from `studioTime` to `totalStudioTime`, and a threshold crossed soon after signing up logs
 * an event of its own. `init` has to come first, as it loads the tally and starts the timer that
 * `dispose` stops.
 */
import { type StorageApi, StorageKey } from '@quavella/acp/storage/StorageApi'
import { encoded, flag, integer, or, type ReadBy, record } from '@quavella/qutils/codecs'
import { ignored } from '@quavella/qutils/promises'
import type { UserService } from '../user/UserService.ts'
import type { TrackingService } from './TrackingService.ts'

/** Times in seconds. */
const studioTimeStats = encoded(
  record({
    /** Since the last report. */
    studioTime: or(integer, 0),
    /** Already reported. */
    totalStudioTime: or(integer, 0),
    threshold15Fired: or(flag, false),
    threshold60Fired: or(flag, false),
  }),
)
type StudioTimeStats = ReadBy<typeof studioTimeStats>

const statsKey = new StorageKey('studio_time_stats')
const tick = 10

/** Reached when somebody has spent that many minutes in the studio within so many after signing up. */
const thresholds = [
  { name: 'threshold15Fired', minutes: 15, within: 60 },
  { name: 'threshold60Fired', minutes: 60, within: 240 },
] as const

interface Needs {
  readonly preferences: StorageApi<string>
  /** Says which pages are open, the one on screen last. */
  readonly router: { read(): readonly { readonly place: { readonly path: string } }[] }
  readonly trackingService: Pick<TrackingService, 'logEvent'>
  readonly userService: Pick<UserService, 'currentUser'>
}

/** Counts how long people make music, which tells whether newcomers stay. */
export class StudioTimeTracker {
  private readonly needs: Needs
  /**
   * An empty object decodes to the defaults, no seconds and no threshold fired. They also remain
   * when the stored text cannot be read.
   */
  private stats = studioTimeStats.read('{}')
  private timer: ReturnType<typeof setInterval> | undefined

  constructor(needs: Needs) {
    this.needs = needs
  }

  async init(): Promise<void> {
    const stored = await this.needs.preferences.read(statsKey)
    try {
      this.stats = studioTimeStats.read(stored ?? '{}')
    } catch {
      // What nobody can read counts as nothing.
    }
    this.timer = setInterval(() => void ignored(this.count()), tick * 1000)
  }

  dispose(): void {
    clearInterval(this.timer)
  }

  private async count(): Promise<void> {
    // The state at the end of a tick decides for all of its ten seconds.
    if (document.hidden || this.needs.router.read().at(-1)?.place.path !== '/studio') return
    const studioTime = this.stats.studioTime + tick
    this.stats = { ...this.stats, studioTime }
    // Newcomers are reported every minute at first.
    if (studioTime >= 300 || (studioTime >= 60 && this.stats.totalStudioTime < 300)) {
      // From an empty tally, five reports of 60 seconds bring the total to 300. After that a
      // report waits until 300 new seconds have gathered.
      await ignored(this.report(studioTime))
    }
    await this.needs.preferences.write(statsKey, studioTimeStats.write(this.stats) as string)
  }

  private async report(studioTime: number): Promise<void> {
    this.needs.trackingService.logEvent('Studio time', { value: studioTime })
    const { totalStudioTime: before } = this.stats
    const after = before + studioTime
    // Moved before the user is asked for, so that a failure there does not report the same seconds
    // twice.
    this.stats = { ...this.stats, studioTime: 0, totalStudioTime: after }
    // Going from 600 to 900 seconds crosses 15 minutes, as 15 * 60 = 900. The next report starts
    // at 900 and no longer matches.
    const reached = thresholds.filter(
      ({ name, minutes }) => !this.stats[name] && before < minutes * 60 && after >= minutes * 60,
    )
    if (reached.length === 0) return
    const { created } = (await this.needs.userService.currentUser()) ?? {}
    for (const { name, minutes, within } of reached) {
      // `within` is in minutes: 60 * 60,000 ms is one hour, and whoever signed up an hour ago or
      // earlier misses the first threshold.
      if (!created || Date.now() - created.getTime() >= within * 60_000) continue
      this.needs.trackingService.logEvent('Studio time threshold', {
        action: `${minutes}`,
        label: `${within}`,
      })
      this.stats = { ...this.stats, [name]: true } satisfies StudioTimeStats
    }
  }
}
