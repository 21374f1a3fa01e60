/** Tells whether the build is kept. */
export type Kept = boolean

const base = import.meta.env.BASE_URL
const startPage = 'index.html'

/** All files or none: one of another build fails by its hash. */
async function keepBuild(): Promise<void> {
  const response = await fetch(`${base}build-files.json`)
  const files: Record<string, string> = await response.json()
  // Every change of a script or a style changes the start page, so its hash tells builds apart.
  const cache = await caches.open(`app ${files[startPage]}`)
  if (await cache.match(base + startPage)) return
  // The page may be loading a song meanwhile.
  const requests = Object.entries(files).map(
    ([path, integrity]) => new Request(base + path, { integrity, priority: 'low' }),
  )
  await cache.addAll(requests)
}

keepBuild().then(
  () => postMessage(true satisfies Kept),
  () => postMessage(false satisfies Kept),
)
