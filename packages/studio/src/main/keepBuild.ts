import type { Kept } from './keepWorker.ts'

/**
 * Keeps the newest build for starts without a network. What has been read for it stays in memory until its worker ends,
 * and a service worker would stay; while that is installed, the browser also compiles each script as a whole. Tells
 * whether the build is kept.
 */
export async function keepBuild(): Promise<Kept> {
  const worker = new Worker(new URL('./keepWorker.ts', import.meta.url), { type: 'module' })
  const { promise, resolve } = Promise.withResolvers<Kept>()
  worker.onmessage = ({ data }: MessageEvent<Kept>) => resolve(data)
  worker.onerror = () => resolve(false)
  return promise.finally(() => worker.terminate())
}
