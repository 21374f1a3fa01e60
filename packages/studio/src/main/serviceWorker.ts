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
  readonly registration: ServiceWorkerRegistration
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

/** All files of this build and their hashes, which the build writes in front of this script. */
declare const buildFiles: Record<string, string>

const startPage = 'index.html'
const cachePrefix = 'app '
// Every change of a script or a style changes the start page, so its hash tells builds apart.
const cacheName = cachePrefix + buildFiles[startPage]

/** Takes all files or none: a file of another build fails by its hash, and the browser tries again later. */
async function keepBuild() {
  const cache = await caches.open(cacheName)
  // The page may be loading a song meanwhile.
  const requests = Object.entries(buildFiles).map(
    ([path, integrity]) => new Request(path, { integrity, priority: 'low' }),
  )
  await cache.addAll(requests)
  await self.skipWaiting()
}

const listBuilds = async () => (await caches.keys()).filter((name) => name.startsWith(cachePrefix))

/** An open page may run an older build and load more of its files, so these stay until no page is open. */
async function forgetOlderBuilds() {
  const names = await listBuilds()
  const pages = await self.clients.matchAll({ type: 'window' })
  const { installing, waiting } = self.registration
  if (pages.length > 0 || installing || waiting) return
  const older = names.filter((name) => name !== cacheName)
  await Promise.all(older.map((name) => caches.delete(name)))
}

/** Files with a hash in their name never change: any build's copy will do. */
async function fromCache(request: Request) {
  return (await caches.match(request)) ?? fetch(request)
}

/** A newer worker may wait for minutes until this one has nothing to do. Its build is there already, and the last. */
async function fromNewestBuild(request: Request | string) {
  const names = self.registration.waiting ? await listBuilds() : [cacheName]
  const kept = await Promise.all(names.map((cacheName) => caches.match(request, { cacheName })))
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

self.addEventListener('install', (event) => event.waitUntil(keepBuild()))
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
