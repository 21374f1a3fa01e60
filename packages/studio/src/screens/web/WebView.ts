import { Origins } from '@quavella/qapirequest/Origins'
import type { WebViewController } from '../../app/navigation/QuavellaWebService.ts'
import { ensureNavigation } from '../../ui/router/ensureNavigation.ts'

/** What the app hears of the pages in its frame. Pages of other sites are not heard. */
export interface WebViewEvents {
  /** Whether the page may be shown. */
  shouldLoad(path: string): boolean
  /** A page has come on screen, or has gone on to another address by itself. */
  visited(path: string): void
  /** A page asks for a window of its own, or for that of the app. */
  windowRequested(address: URL): void
  /** The script that the app puts into its pages calls. */
  called(handler: string, argument: unknown): void
  /** The service did not answer. */
  failed(): void
}

const scriptAddress = `${import.meta.env.BASE_URL}assets/js/quavella_web_injections.js`

function addScript(document: Document) {
  const script = document.createElement('script')
  script.src = scriptAddress
  document.body.append(script)
}

const pathOf = ({ pathname, search, hash }: URL | Location) => pathname + search + hash

/** Drives a frame with pages of the website. */
export class WebView implements WebViewController {
  private readonly frame: HTMLIFrameElement
  private readonly events: WebViewEvents
  private readonly end = new AbortController()
  /** Where the frame was last sent. A redirect leads elsewhere. */
  private target: URL
  private met: Document | undefined

  constructor(frame: HTMLIFrameElement, events: WebViewEvents) {
    this.frame = frame
    this.events = events
    this.target = new URL(frame.src)
    const { signal } = this.end
    frame.addEventListener('load', this.meet, { signal })
    addEventListener('message', this.hear, { signal })
  }

  readonly dispose = (): void => this.end.abort()

  get path(): string | undefined {
    return this.page && pathOf(this.page.location)
  }

  get isInSight(): boolean {
    return this.frame.checkVisibility()
  }

  load(path: string): void {
    this.target = new URL(path, Origins.web)
    this.frame.src = this.target.href
  }

  reload(): void {
    // The address of a page that never came is known to the frame alone.
    if (this.page) this.page.location.reload()
    else this.load(pathOf(this.target))
  }

  goBack(): void {
    this.page?.history.back()
  }

  /** None while the frame shows another site, or nothing. */
  private get page(): Window | undefined {
    const { contentWindow, contentDocument } = this.frame
    return contentDocument && contentWindow?.location.origin === Origins.web ? contentWindow : undefined
  }

  /** Gets to know the document that has just come into the frame. */
  private readonly meet = () => {
    const { page, target } = this
    if (this.end.signal.aborted) return
    if (!page) return target.origin === Origins.web && this.events.failed()
    if (page.document === this.met) return
    this.met = page.document

    // The next document is there right after this one has gone, long before all of it is loaded.
    page.addEventListener('pagehide', () => setTimeout(this.meet))
    void ensureNavigation(page).then(() => {
      page.navigation.addEventListener('navigate', this.follow)
      page.navigation.addEventListener('currententrychange', () => this.events.visited(pathOf(page.location)))
    })
    page.document.addEventListener('click', this.catchWindow, { capture: true })
    page.open = (address = '') => {
      this.events.windowRequested(new URL(address, page.location.href))
      return null
    }
    if (page.document.body) addScript(page.document)
    else page.document.addEventListener('DOMContentLoaded', () => addScript(page.document))

    const path = pathOf(page.location)
    if (path === pathOf(target) || this.events.shouldLoad(path)) this.events.visited(path)
  }

  private readonly follow = (event: NavigateEvent) => {
    const { destination, downloadRequest, navigationType } = event
    if (destination.sameDocument || downloadRequest !== null) return
    const target = new URL(destination.url)
    const isDecided = navigationType === 'traverse' || navigationType === 'reload'
    if (isDecided || target.origin !== Origins.web || this.events.shouldLoad(pathOf(target)))
      this.target = target
    else event.preventDefault()
  }

  private readonly catchWindow = (event: MouseEvent) => {
    const link = (event.target as Element).closest<HTMLAnchorElement>('a[target="_blank"], a[target="_top"]')
    if (!link) return
    event.preventDefault()
    this.events.windowRequested(new URL(link.href))
  }

  private readonly hear = ({ origin, source, data }: MessageEvent) => {
    if (origin !== Origins.web || source !== this.frame.contentWindow) return
    if (typeof data?.handler === 'string') this.events.called(data.handler, data.argument)
  }
}
