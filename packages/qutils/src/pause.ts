import { persistence, simpleBackoff } from './TaskRetry.ts'

/** Timers that are set further ahead go off at once. */
const longestPause = 2 ** 31 - 1

/** Waits for so many milliseconds, or until the signal ends the wait. */
export const pause = (delay: number, signal?: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    if (signal?.aborted) return resolve()
    const timer = setTimeout(end, Math.min(delay, longestPause))
    signal?.addEventListener('abort', end)
    function end() {
      clearTimeout(timer)
      signal?.removeEventListener('abort', end)
      resolve()
    }
  })

/**
 * Tries until `attempt` says true, each time after a longer wait. When the signal ends it, an attempt that is under way is
 * left to itself.
 */
export async function persevere(signal: AbortSignal, attempt: () => Promise<boolean>): Promise<void> {
  const { promise: isEnded, resolve } = Promise.withResolvers<true>()
  const end = () => resolve(true)
  signal.addEventListener('abort', end)
  let { delay } = persistence
  while (!signal.aborted && !(await Promise.race([attempt(), isEnded]))) {
    await pause(delay, signal)
    delay = simpleBackoff(delay, persistence.maxDelay)
  }
  signal.removeEventListener('abort', end)
}
