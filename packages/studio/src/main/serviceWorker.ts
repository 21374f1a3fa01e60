/** Keeps the app for starts without a network, and leads from its notifications to where they belong. */

interface ExtendableEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}

interface FetchEvent extends ExtendableEvent {
  readonly request: Request
  respondWith(response: Promise<Response>): void
}

interface NotificationEvent extends ExtendableEvent {
  readonly notification: Notification
}

interface AppPage {
  focus(): Promise<unknown>
  postMessage(message: string): void
}

declare const self: {
  readonly registration: { readonly scope: string }
  readonly clients: {
    claim(): Promise<void>
    /** The page that was used last comes first. */
    matchAll(options: { type: 'window' }): Promise<readonly AppPage[]>
    openWindow(url: string): Promise<unknown>
  }
  skipWaiting(): Promise<void>
  addEventListener(type: 'install' | 'activate', listener: (event: ExtendableEvent) => void): void
  addEventListener(type: 'fetch', listener: (event: FetchEvent) => void): void
  addEventListener(type: 'notificationclick', listener: (event: NotificationEvent) => void): void
}

const startPage = 'index.html'

/** Older ones come first. `keepBuild` keeps them. */
const listBuilds = async () => (await caches.keys()).filter((name) => name.startsWith('app '))

/** From each build, with nothing for one that lacks it. */
const findInBuilds = (request: Request | string, builds: readonly string[]) =>
  Promise.all(builds.map((cacheName) => caches.match(request, { cacheName })))

/** An open page may run an older build and load more of its files, so these stay until no page is open. */
async function forgetOlderBuilds() {
  const pages = await self.clients.matchAll({ type: 'window' })
  if (pages.length > 0) return
  const builds = await listBuilds()
  // One that was not kept to the end has no start page.
  const startPages = await findInBuilds(startPage, builds)
  const newest = startPages.findLastIndex((page) => page)
  await Promise.all(builds.slice(0, Math.max(0, newest)).map((name) => caches.delete(name)))
}

/** Files with a hash in their name never change: any build's copy will do. */
async function fromCache(request: Request) {
  return (await caches.match(request)) ?? fetch(request)
}

/** A newer version has been seen by then, so an older one won't do. */
async function fromNewestBuild(request: Request | string) {
  const kept = await findInBuilds(request, await listBuilds())
  return kept.findLast((response) => response)
}

async function fromNetwork(request: Request) {
  try {
    return await fetch(request)
  } catch (error) {
    const kept =
      (await fromNewestBuild(request)) ?? (request.mode === 'navigate' && (await fromNewestBuild(startPage)))
    if (kept) return kept
    throw error
  }
}

/** The page finds there what it has to show, also when it must be opened first. `PushNotificationService` reads it. */
const pressedCache = '/pressed-notification'

async function openPressed({ data }: Notification) {
  const cache = await caches.open(pressedCache)
  await cache.put(pressedCache, new Response(JSON.stringify(data)))
  const [page] = await self.clients.matchAll({ type: 'window' })
  if (!page) return self.clients.openWindow(self.registration.scope)
  page.postMessage(pressedCache)
  return page.focus()
}

self.addEventListener('install', (event) => event.waitUntil(self.skipWaiting()))
self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()))
self.addEventListener('notificationclick', (event) => {
  event.notification.close()
  event.waitUntil(openPressed(event.notification))
})
self.addEventListener('fetch', (event) => {
  const { request } = event
  const { scope } = self.registration
  if (request.method !== 'GET' || !request.url.startsWith(scope)) return
  event.respondWith(request.url.startsWith(`${scope}immutable/`) ? fromCache(request) : fromNetwork(request))
  if (request.mode === 'navigate') event.waitUntil(forgetOlderBuilds())
})

export {}
