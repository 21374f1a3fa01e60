/** Tells whether the build is kept. */
export type Kept = boolean

const base = import.meta.env.BASE_URL
const startPage = 'index.html'

/** All files or none: one of another build fails by its hash. */
async function keepBuild(): Promise<void> {
  const response = await fetch(`${base}build-files.json`)
  if (!response.ok) throw new Error('Nobody says which files the app is made of')
  const files: Record<string, string> = await response.json()
  // Every change of a script or a style changes the start page, so its hash tells builds apart.
  const name = `app ${files[startPage]}`
  if ((await findLastBuild()) === name) return
  // After one that was taken back, an older one is the newest again.
  await caches.delete(name)
  const cache = await caches.open(name)
  // The page may be loading a song meanwhile.
  const requests = Object.entries(files).map(
    ([path, integrity]) => new Request(base + path, { integrity, priority: 'low' }),
  )
  await cache.addAll(requests)
}

/** The one that the service worker starts. One that was not kept to the end has no start page. */
async function findLastBuild(): Promise<string | undefined> {
  const names = (await caches.keys()).filter((name) => name.startsWith('app '))
  const startPages = await Promise.all(
    names.map((cacheName) => caches.match(base + startPage, { cacheName })),
  )
  return names[startPages.findLastIndex((page) => page)]
}

keepBuild().then(
  () => postMessage(true satisfies Kept),
  () => postMessage(false satisfies Kept),
)
