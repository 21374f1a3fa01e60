import { simpleBackoff } from '@quavella/qutils/TaskRetry'

/** Waits for so many milliseconds, or until the signal ends the wait. */
export const pause = (delay: number, signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    if (signal.aborted) return resolve()
    const timer = setTimeout(end, delay)
    signal.addEventListener('abort', end)
    function end() {
      clearTimeout(timer)
      signal.removeEventListener('abort', end)
      resolve()
    }
  })

/** Tries until `attempt` says true, each time after a longer wait: half a second at first, at most 30. */
export async function persevere(signal: AbortSignal, attempt: () => Promise<boolean>): Promise<void> {
  let delay = 500
  while (!signal.aborted && !(await attempt())) {
    await pause(delay, signal)
    delay = simpleBackoff(delay, 30_000)
  }
}
