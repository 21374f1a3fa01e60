/** The service worker finds by it what is kept. */
const cachePrefix = 'app '

/**
 * Keeps the newest build for starts without a network: all files or none, since one of another build fails by its hash.
 * Kept by a service worker while the browser installs it, each script would be compiled as a whole as well, which takes
 * much memory while somebody opens their first song.
 */
export async function keepBuild(base: string): Promise<void> {
  const response = await fetch(`${base}build-files.json`)
  const files: Record<string, string> = await response.json()
  // Every change of a script or a style changes the start page, so its hash tells builds apart.
  const cache = await caches.open(cachePrefix + files['index.html'])
  if (await cache.match(`${base}index.html`)) return
  // The page may be loading a song meanwhile.
  const requests = Object.entries(files).map(
    ([path, integrity]) => new Request(base + path, { integrity, priority: 'low' }),
  )
  await cache.addAll(requests)
}
