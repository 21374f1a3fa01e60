import { OfflineException } from '@quavella/qapirequest/RemoteException'
import { simpleBackoff } from '@quavella/qutils/TaskRetry'
import { useEffect, useEffectEvent, useRef } from 'react'
import { ErrorClass } from '../error_reporting/ErrorClass.ts'

/** In milliseconds: how soon to try again where the network seems to be there, and the longest that this grows to. */
const firstPause = 2000
const longestPause = 30_000

/** Whether nobody has answered, which passes by itself. */
export const isUnanswered = (error: unknown): boolean =>
  error instanceof OfflineException || ErrorClass.fromError(error) === ErrorClass.noNetwork

/** Tries again what nobody has answered, once somebody may. Each further failure is to come as another error. */
export function useRetry(error: unknown, onRetry: () => unknown): void {
  const retry = useEffectEvent(() => void onRetry())
  const pause = useRef(firstPause)
  useEffect(() => {
    if (!isUnanswered(error)) {
      pause.current = firstPause
      return
    }
    addEventListener('online', retry)
    // That event may have come while this was being loaded, or before anything could be reached.
    const timer = navigator.onLine ? setTimeout(retry, pause.current) : undefined
    if (timer) pause.current = simpleBackoff(pause.current, longestPause)
    return () => {
      removeEventListener('online', retry)
      clearTimeout(timer)
    }
  }, [error])
}
