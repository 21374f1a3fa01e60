import { Listeners } from '@quavella/qutils/Listeners'
import { ignored } from '@quavella/qutils/promises'
import { Sequencer } from '@quavella/qutils/Sequencer'
import { BehaviorSubject } from 'rxjs'
import { type BuildScreen, Page, type Place } from './Page.ts'
import type { ExtraFor } from './RouteExtras.ts'

interface Options {
  /** The folder that the app is served from, with its closing slash. */
  readonly base: string
  /** Where somebody who wants to open a place is taken. */
  redirect(wanted: Place): Promise<Place>
  readonly build: BuildScreen
  /** What of a place's extra may lie in the browser's history: it outlives the page, and it lies on disk. */
  keep(place: Place): object | undefined
  /** Where it leads back from a place that was opened from outside: to the start page, if it says nothing else. */
  backFrom?(place: Place): string | undefined
  /** Whether a place's query is a secret, and stays out of the address bar and the history. */
  hidesQuery?(place: Place): boolean
}

/** What the browser keeps with each page. */
interface Kept {
  /** How many pages lie below it. */
  readonly depth: number
  readonly extra?: object | undefined
  /** It is no page, but stands for what lies open on the one below it. */
  readonly isCover?: boolean
}

/** What the router tells itself with a navigation that it starts. */
interface Errand {
  /** What the page on top is left with. */
  readonly result?: unknown
  /** The page on screen stays there. */
  readonly isSilent?: boolean
}

/**
 * Without close requests, the back button leaves the page on screen, and perhaps the app, whatever lies open on it. So
 * that gets an entry of its own in the history, a cover, which goes when it closes.
 */
const needsCovers = () => !('CloseWatcher' in globalThis)

/** The older API has it: what the Navigation API was given, some browsers forget with a reload. */
export const keptWithPage = (): Kept => ({ depth: 0, ...history.state })

/** Some browsers tell only then what they have kept with the page to which somebody goes back. */
const nextArrival = () => new Promise((resolve) => addEventListener('popstate', resolve, { once: true }))

/** Done when the navigation is, also when another one has overtaken it. */
const navigated = (navigation: NavigationResult | NavigationTransition | null) =>
  ignored(Promise.resolve(navigation?.finished))

/** Whoever comes back finds the focus where they left it: `PageFrame` sees to that. */
const quietly: NavigationInterceptOptions = { focusReset: 'manual', scroll: 'manual' }

/**
 * The open pages, which lie on each other. `push` lays one on top, which `pop` and the browser's back button take
 * away again; `go` opens one in place of all. Its operations may be handed on as functions.
 */
export class Router {
  /** The page that takes the place of the one on screen as soon as it is ready. */
  readonly nextPage = new BehaviorSubject<Page | undefined>(undefined)
  private readonly options: Options
  private readonly changes = new Listeners()
  private readonly holds = new Set<() => void>()
  /** One at a time, or they would start from the wrong place. */
  private readonly steps = new Sequencer()
  private pages: readonly Page[] = []
  /** For which the address is about to change. */
  private opening: Page | undefined
  private attempts = 0
  private isDisposed = false

  constructor(options: Options) {
    this.options = options
    navigation.addEventListener('navigate', this.follow)
  }

  /** The lowest page first. The last one is on screen. */
  readonly read = (): readonly Page[] => this.pages
  /** Calls back whenever another page comes on screen. */
  readonly subscribe = (listener: () => void): (() => void) => this.changes.add(listener)

  /** Opens the first page: that of the address bar, unless another one is given. */
  async start(address?: string, extra?: object): Promise<void> {
    if (address !== undefined) await this.go(address, extra)
    else await this.open(this.placeInBar, () => this.depth - this.covers)
  }

  /** An address is a path of the app, with or without a query. */
  readonly go = async <Address extends string>(
    address: Address,
    ...[extra]: ExtraFor<Address>
  ): Promise<void> => {
    await this.open(this.placeAt(address, extra), () => 0)
  }

  /** Answers what the page is popped with, once it has been left. */
  readonly push = async <Address extends string>(
    address: Address,
    ...[extra]: ExtraFor<Address>
  ): Promise<unknown> => {
    const page = await this.open(this.placeAt(address, extra), this.findDepthAbove)
    return page?.result
  }

  /** What lies below the first page is not the app. */
  readonly pop = async (result?: unknown): Promise<void> => {
    const { place } = this.pages.at(-1) ?? {}
    if (this.depth === this.covers) return this.go((place && this.options.backFrom?.(place)) ?? '/')
    const { finished } = await this.steps.run(() => this.goBack(1 + this.covers, { result }))
    await finished
  }

  /** Remains on the page on screen, also when another one is on its way. */
  readonly stay = async (): Promise<void> => {
    this.attempts++
    if (this.depth - this.covers > (this.pages.at(-1)?.depth ?? 0)) await this.pop()
  }

  /** Calls back in place of leaving the page on top by the browser's back button, until the returned function is called. */
  readonly holdBack = (listener: () => void): (() => void) => {
    this.holds.add(listener)
    void this.adaptCover()
    return () => {
      this.holds.delete(listener)
      void this.adaptCover()
    }
  }

  /** Nothing leads anywhere any more. */
  dispose(): void {
    this.isDisposed = true
    navigation.removeEventListener('navigate', this.follow)
  }

  private get depth(): number {
    return keptWithPage().depth
  }

  /** How many entries of the history on top stand for no page. */
  private get covers(): number {
    return Number(keptWithPage().isCover ?? false)
  }

  /** A page on its way gives its place to the next one: the user has changed their mind. So does a cover. */
  private readonly findDepthAbove = (): number =>
    this.depth > (this.pages.at(-1)?.depth ?? 0) ? this.depth : this.depth + 1

  /** That of the address bar. */
  private get placeInBar(): Place {
    return { ...this.placeOf(location.href), extra: keptWithPage().extra }
  }

  private placeAt(address: string, extra: object | undefined): Place {
    const [path = '', ...query] = address.split(/(?=\?)/)
    return { path, query: query.join(''), extra }
  }

  private placeOf(url: string): Place {
    const { pathname, search } = new URL(url)
    return { path: pathname.slice(this.options.base.length - 1), query: search, extra: undefined }
  }

  /** Answers nothing when the user has gone elsewhere meanwhile. */
  private async open(wanted: Place, findDepth: () => number): Promise<Page | undefined> {
    const attempt = ++this.attempts
    const place = await this.options.redirect(wanted)
    const entered = await this.steps.run(async () => {
      if (attempt !== this.attempts || this.isDisposed) return undefined
      const depth = findDepth()
      if (this.depth > depth) await this.leaveSilently(this.depth - depth)
      const page = new Page(place, depth, this.options.build)
      this.enter(page)
      return { page, finished: navigated(navigation.transition) }
    })
    if (!entered) return undefined
    const { page, finished } = entered
    await finished
    if (this.pages.includes(page)) return page
    page.leave()
    return undefined
  }

  private enter(page: Page): void {
    const { depth, place } = page
    const { base, keep, hidesQuery } = this.options
    const kept: Kept = { depth, extra: keep(place) }
    const address = base + place.path.slice(1) + (hidesQuery?.(place) ? '' : place.query)
    const way = this.depth < depth ? 'pushState' : 'replaceState'
    this.opening = page
    history[way](kept, '', address)
  }

  private async leaveSilently(count: number): Promise<void> {
    // To a page from before a reload of another kind, the browser would load everything anew.
    if (this.entryBelow(count)?.sameDocument) await this.goBack(count, { isSilent: true })
  }

  /** Done when the browser is there. To show the page may take longer. */
  private async goBack(count: number, info: Errand): Promise<{ readonly finished: Promise<void> }> {
    const arrival = nextArrival()
    const finished = navigated(navigation.traverseTo(this.entryBelow(count)?.key ?? '', { info }))
    await Promise.race([arrival, finished])
    return { finished }
  }

  private entryBelow(count: number): NavigationHistoryEntry | undefined {
    return navigation.entries()[(navigation.currentEntry?.index ?? 0) - count]
  }

  private async adaptCover(): Promise<void> {
    if (!needsCovers()) return
    // What closes may make room for something else.
    await new Promise((resolve) => setTimeout(resolve))
    await this.steps.run(async () => {
      if (this.isDisposed) return
      const isNeeded = this.holds.size > 0 && !this.nextPage.value
      const cover: Kept = { ...keptWithPage(), depth: this.depth + 1, isCover: true }
      if (isNeeded && this.covers === 0) history.pushState(cover, '')
      else if (!isNeeded && this.covers > 0) await this.leaveSilently(1)
    })
  }

  private readonly follow = (event: NavigateEvent) => {
    const { destination, navigationType, canIntercept, hashChange, downloadRequest, signal } = event
    const isWithin = new URL(destination.url).pathname.startsWith(this.options.base)
    if (!canIntercept || !isWithin || hashChange || downloadRequest !== null || navigationType === 'reload')
      return

    const { opening } = this
    this.opening = undefined
    if (opening) return event.intercept({ handler: () => this.show(opening, signal) })
    const errand = event.info as Errand | undefined
    if (errand?.isSilent) return event.intercept(quietly)
    if (navigationType !== 'traverse') {
      // Whoever sets the address by code wants to load the app anew, unless it is for a cover.
      if (!event.userInitiated || destination.sameDocument) return
      // A link. It is opened as everything else is.
      event.preventDefault()
      void this.open(this.placeOf(destination.url), this.findDepthAbove)
      return
    }
    const isBack = destination.index < (navigation.currentEntry?.index ?? 0)
    const hold = [...this.holds].at(-1)
    if (!errand && hold && isBack && event.cancelable && !needsCovers()) {
      event.preventDefault()
      return hold()
    }
    const arrival = nextArrival()
    event.intercept({ ...quietly, handler: () => arrival.then(() => this.arrive(signal, errand)) })
  }

  /** At a page of the history, which may be open still. */
  private async arrive(signal: AbortSignal, errand: Errand | undefined) {
    const { depth, placeInBar: wanted } = this
    const isOnScreen = depth === this.pages.at(-1)?.depth && !this.nextPage.value
    const hold = isOnScreen ? [...this.holds].at(-1) : undefined
    // Its cover is gone. Or somebody has come forward to one under which nothing lies open any more.
    if (hold || this.covers > 0) {
      hold?.()
      return void this.adaptCover()
    }
    const open = this.pages.find((page) => page.depth === depth)
    if (open) return this.show(open, signal, errand?.result)
    const place = await this.options.redirect(wanted)
    if (signal.aborted) return
    if (place.path === wanted.path) return this.show(new Page(place, depth, this.options.build), signal)
    void this.open(place, () => depth)
  }

  private async show(page: Page, signal: AbortSignal, result?: unknown) {
    this.nextPage.next(page)
    await page.screen.ready
    if (this.nextPage.value === page) this.nextPage.next(undefined)
    if (signal.aborted) return
    const left = this.pages.filter((other) => other.depth >= page.depth && other !== page)
    this.pages = [...this.pages.filter((other) => other.depth < page.depth), page]
    this.changes.call()
    left.pop()?.leave(result)
    for (const other of left) other.leave()
  }
}
