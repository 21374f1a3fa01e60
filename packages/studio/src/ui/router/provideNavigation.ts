import { ignored } from '@quavella/qutils/promises'

interface Happening {
  readonly navigationType: NavigationType
  readonly url: string
  /** Of the page that comes, unless another document does. */
  readonly index?: number
  readonly info?: unknown
}

/** In milliseconds. Later, a step back that the page hasn't heard of was one of a frame in it. */
const frameStep = 300

/** What the app needs of the Navigation API, over `history`: it tells of steps back only when they are done. */
class HistoryNavigation extends EventTarget {
  transition: { readonly finished: Promise<void> } | undefined
  private readonly page: Window
  private index: number
  private current = new AbortController()
  /** Where the app itself goes back to. */
  private errand: { readonly index: number; readonly info: unknown; readonly onStep: () => void } | undefined

  constructor(page: Window) {
    super()
    this.page = page
    this.index = this.keptIndex
    const { history, location } = page
    for (const navigationType of ['push', 'replace'] as const) {
      const change = history[`${navigationType}State`].bind(history)
      history[`${navigationType}State`] = (kept, unused, address) => {
        const index = this.index + Number(navigationType === 'push')
        change({ ...kept, index }, unused, address)
        this.tell({ navigationType, url: location.href, index })
      }
    }
    page.addEventListener('popstate', this.followStep)
    page.addEventListener('click', this.followLink)
  }

  get currentEntry() {
    return this.entries().at(-1)
  }

  /** None of those to which one could go forward. */
  entries() {
    return Array.from({ length: this.index + 1 }, (_, index) => ({
      index,
      key: `${index}`,
      sameDocument: true,
    }))
  }

  traverseTo(key: string, { info }: { readonly info?: unknown } = {}) {
    return { finished: this.goBackTo(Number.parseInt(key, 10), info) }
  }

  private get keptIndex(): number {
    return this.page.history.state?.index ?? 0
  }

  /** Step by step, since those of frames lie between them. */
  private async goBackTo(index: number, info: unknown): Promise<void> {
    const { history, document } = this.page
    while (this.keptIndex > index) {
      const { promise, resolve } = Promise.withResolvers<void>()
      this.errand = { index, info, onStep: resolve }
      if (document.querySelector('iframe')) setTimeout(resolve, frameStep)
      history.back()
      await promise
    }
    this.errand = undefined
    await this.transition?.finished
  }

  /** Whoever begins to wait for the step when they hear of it hears of that, too. */
  private readonly followStep = (event: PopStateEvent) => {
    if (!event.isTrusted) return
    event.stopImmediatePropagation()
    const { keptIndex: index, errand, page } = this
    const { history, location } = page
    errand?.onStep()
    // On its way there, or to a part of the page.
    if ((errand && errand.index !== index) || !history.state) return
    this.tell({ navigationType: 'traverse', url: location.href, index, info: errand?.info })
    page.dispatchEvent(new PopStateEvent('popstate', { state: history.state }))
  }

  private readonly followLink = (event: MouseEvent) => {
    const link = (event.target as Element).closest<HTMLAnchorElement>('a[href]:not([target], [download])')
    const isForBrowser = event.defaultPrevented || event.ctrlKey || event.metaKey || event.shiftKey
    if (!link || isForBrowser || link.getAttribute('href')?.startsWith('#')) return
    if (!this.tell({ navigationType: 'push', url: link.href })) event.preventDefault()
  }

  /** Answers whether nobody has prevented it. */
  private tell({ url, index, ...happening }: Happening): boolean {
    this.current.abort()
    this.current = new AbortController()
    const { signal } = this.current
    const sameDocument = index !== undefined
    let show: NavigationInterceptHandler | undefined
    const event = Object.assign(new Event('navigate', { cancelable: !sameDocument }), {
      ...happening,
      destination: { url, index: index ?? -1, sameDocument },
      userInitiated: !sameDocument,
      canIntercept: true,
      hashChange: false,
      downloadRequest: null,
      signal,
      intercept: ({ handler }: NavigationInterceptOptions = {}) => {
        show = handler
      },
    })
    const isAllowed = this.dispatchEvent(event)
    if (!sameDocument) return isAllowed
    this.index = index
    this.dispatchEvent(new Event('currententrychange'))
    const overtaken = new Promise((resolve) => signal.addEventListener('abort', resolve))
    const finished = ignored(Promise.race([show?.(), overtaken]))
    this.transition = { finished }
    return true
  }
}

/** For windows whose browser lacks the Navigation API. */
export function provideNavigation(page: Window): void {
  Object.defineProperty(page, 'navigation', { configurable: true, value: new HistoryNavigation(page) })
}
