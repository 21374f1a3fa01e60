import { pause } from '@quavella/qutils/pause'
import { useRef, useState } from 'react'

/** What a press does. The button waits for a promise. */
export type Press = () => unknown

/**
 * The press to attach, or none while the last one runs or its minimum duration does.
 * A duration of 0 lets every press through. A failure goes on to the page's uncaught errors.
 */
export function usePreventDoublePress(onPress: Press | undefined, minimumDuration = 1000): Press | undefined {
  const [isBusy, setBusy] = useState(false)
  // Two presses can come before the next render.
  const isRunning = useRef(false)
  if (!onPress || minimumDuration === 0) return onPress
  if (isBusy) return undefined
  return async () => {
    if (isRunning.current) return
    isRunning.current = true
    setBusy(true)
    const [run] = await Promise.allSettled([pause(0).then(onPress), pause(minimumDuration)])
    isRunning.current = false
    setBusy(false)
    if (run.status === 'rejected') throw run.reason
  }
}
