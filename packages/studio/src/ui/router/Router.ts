import { Listeners } from '@quavella/qutils/Listeners'
import { ignored } from '@quavella/qutils/promises'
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
}

/** What the router tells itself with a navigation that it starts. */
interface Errand {
  /** What the page on top is left with. */
  readonly result?: unknown
  /** The page on screen stays there. */
  readonly isSilent?: boolean
}

/** Once it has been prevented from going back, WebKit never does so again. */
const losesItsWay = () => navigator.vendor.startsWith('Apple')

/** The older API has it: what the Navigation API was given, some browsers forget with a reload. */
export const keptWithPage = (): Kept => ({ depth: 0, ...history.state })

/** Done when the navigation is, also when another one has overtaken it. */
const navigated = (navigation: NavigationResult | NavigationTransition | null) =>
  ignored(Promise.resolve(navigation?.finished))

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
    else await this.open(this.placeInBar, 'replace', this.depth)
  }

  /** An address is a path of the app, with or without a query. */
  readonly go = async <Address extends string>(
    address: Address,
    ...[extra]: ExtraFor<Address>
  ): Promise<void> => {
    await this.open(this.placeAt(address, extra), 'replace', 0)
  }

  /** Answers what the page is popped with, once it has been left. */
  readonly push = async <Address extends string>(
    address: Address,
    ...[extra]: ExtraFor<Address>
  ): Promise<unknown> => {
    const place = this.placeAt(address, extra)
    // In place of a page that is still on its way: the user has changed their mind.
    const isOnItsWay = this.depth > (this.pages.at(-1)?.depth ?? 0)
    const page = await (isOnItsWay
      ? this.open(place, 'replace', this.depth)
      : this.open(place, 'push', this.depth + 1))
    return page?.result
  }

  /** What lies below the first page is not the app. */
  readonly pop = async (result?: unknown): Promise<void> => {
    const { place } = this.pages.at(-1) ?? {}
    if (this.depth === 0) return this.go((place && this.options.backFrom?.(place)) ?? '/')
    const info: Errand = { result }
    await navigated(navigation.back({ info }))
  }

  /** Remains on the page on screen, also when another one is on its way. */
  readonly stay = async (): Promise<void> => {
    this.attempts++
    if (this.depth > (this.pages.at(-1)?.depth ?? 0)) await this.pop()
  }

  /**
   * Calls back in place of leaving the page on top by the browser's back button, until the returned function is called.
   * Browsers let a page do so only once after each touch.
   */
  readonly holdBack = (listener: () => void): (() => void) => {
    this.holds.add(listener)
    return () => void this.holds.delete(listener)
  }

  /** Nothing leads anywhere any more. */
  dispose(): void {
    this.isDisposed = true
    navigation.removeEventListener('navigate', this.follow)
  }

  private get depth(): number {
    return keptWithPage().depth
  }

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
  private async open(wanted: Place, way: 'push' | 'replace', depth: number): Promise<Page | undefined> {
    const attempt = ++this.attempts
    const place = await this.options.redirect(wanted)
    if (attempt !== this.attempts || this.isDisposed) return undefined
    if (way === 'replace' && this.depth > depth) await this.leaveSilently(this.depth - depth)

    const page = new Page(place, depth, this.options.build)
    const { base, keep, hidesQuery } = this.options
    const kept: Kept = { depth, extra: keep(place) }
    this.opening = page
    history[`${way}State`](kept, '', base + place.path.slice(1) + (hidesQuery?.(place) ? '' : place.query))
    await navigated(navigation.transition)
    if (this.pages.includes(page)) return page
    page.leave()
    return undefined
  }

  private async leaveSilently(count: number) {
    const { currentEntry } = navigation
    const entry = navigation.entries()[(currentEntry?.index ?? 0) - count]
    // To a page from before a reload of another kind, the browser would load everything anew.
    if (!entry?.sameDocument) return
    const info: Errand = { isSilent: true }
    await navigated(navigation.traverseTo(entry.key, { info }))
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
    if (errand?.isSilent) return event.intercept()
    if (navigationType !== 'traverse') {
      // Whoever sets the address by code wants to load the app anew.
      if (!event.userInitiated) return
      // A link. It is opened as everything else is.
      event.preventDefault()
      void this.open(
        this.placeOf(destination.url),
        navigationType,
        this.depth + Number(navigationType === 'push'),
      )
      return
    }
    const isBack = destination.index < (navigation.currentEntry?.index ?? 0)
    const hold = [...this.holds].at(-1)
    if (!errand && hold && isBack && event.cancelable) {
      if (losesItsWay()) this.comeBack(event)
      else event.preventDefault()
      return hold()
    }
    // Some browsers tell only then what they have kept with the page.
    const arrival = new Promise((resolve) => addEventListener('popstate', resolve, { once: true }))
    event.intercept({ handler: () => arrival.then(() => this.arrive(signal, errand?.result)) })
  }

  /** Lets the browser go, and takes it back to where it was. */
  private comeBack(event: NavigateEvent) {
    const { key } = navigation.currentEntry as NavigationHistoryEntry
    const info: Errand = { isSilent: true }
    navigation.addEventListener(
      'navigatesuccess',
      () => void navigated(navigation.traverseTo(key, { info })),
      {
        once: true,
      },
    )
    event.intercept()
  }

  /** At a page of the history, which may be open still. */
  private async arrive(signal: AbortSignal, result: unknown) {
    const { depth, placeInBar: wanted } = this
    const open = this.pages.find((page) => page.depth === depth)
    if (open) return this.show(open, signal, result)
    const place = await this.options.redirect(wanted)
    if (signal.aborted) return
    if (place.path === wanted.path) return this.show(new Page(place, depth, this.options.build), signal)
    void this.open(place, 'replace', depth)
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
