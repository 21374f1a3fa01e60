import { type Command, program } from '@quavella/freedux/Command'
import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { RemoteException } from '@quavella/qapirequest/RemoteException'
import { Logger } from '@quavella/qlogger/Logger'
import { persevere } from '@quavella/qutils/pause'
import { withPrevious } from '@quavella/qutils/streams'
import type { CatalogueView } from '@quavella/qv_api_client/contract/catalogue'
import { distinctUntilChanged, map, type Subscription } from 'rxjs'
import { visitorOf } from './catalogueState.ts'

/** Fills a catalogue in the store with what the service offers to whoever is signed in. */
export abstract class CatalogueService implements Service {
  protected store!: BaseStore
  protected readonly logger: Logger
  private readonly content: string
  private readonly downloads = new Map<CatalogueView, AbortController>()
  private hasPublicView = false
  private subscription: Subscription | undefined

  /** The content is named in the log: "presets". */
  constructor(content: string) {
    this.content = content
    this.logger = new Logger(new.target.name, { scope: 'ACP' })
  }

  /** Gives what adds the view to the store. */
  protected abstract download(view: CatalogueView, signal: AbortSignal): Promise<Command<unknown>>

  async init(store: BaseStore): Promise<void> {
    this.store = store
    const visitors = store.rootStateStream.pipe(
      map(visitorOf),
      distinctUntilChanged((a, b) => a.userId === b.userId && a.moderates === b.moderates),
    )
    this.subscription = withPrevious(visitors).subscribe(([before, { userId, moderates }]) => {
      const isSomebodyElse = before?.userId !== userId
      const isSignedIn = userId !== undefined
      if (isSomebodyElse && !this.hasPublicView) this.renew('public', isSignedIn)
      if (isSomebodyElse) this.renew('user', isSignedIn)
      this.renew('pending', moderates)
    })
  }

  async dispose(): Promise<void> {
    this.subscription?.unsubscribe()
    for (const download of this.downloads.values()) download.abort()
  }

  private renew(view: CatalogueView, isWanted: boolean): void {
    this.downloads.get(view)?.abort()
    const download = new AbortController()
    this.downloads.set(view, download)
    if (isWanted) void persevere(download.signal, () => this.load(view, download.signal))
  }

  /** Whether it need not be tried again. Without a connection it will be. */
  private async load(view: CatalogueView, signal: AbortSignal): Promise<boolean> {
    try {
      const addition = await this.download(view, signal)
      await this.store.perform(
        program(function* () {
          if (!signal.aborted) yield* addition
        }),
      )
      this.hasPublicView ||= view === 'public' && !signal.aborted
      return true
    } catch (error) {
      if (signal.aborted) return true
      this.logger.error(`Could not download ${this.content} for view ${view}`, error)
      // An answer that is of no use would be the same next time.
      return !(error instanceof RemoteException)
    }
  }
}
