import { useEffect, useEffectEvent } from 'react'

/**
 * While there is something to close, Android's back button closes that, the last opened first, however often it is
 * pressed; elsewhere Escape does. Not every browser can tell.
 */
export function useCloseRequest(close: (() => void) | undefined): void {
  const closeNow = useEffectEvent(() => close?.())
  const isOpen = close !== undefined
  useEffect(() => {
    if (!isOpen || !('CloseWatcher' in globalThis)) return
    let watcher: CloseWatcher
    const watch = () => {
      watcher = new CloseWatcher()
      watcher.onclose = () => {
        // There may be more to close.
        watch()
        closeNow()
      }
    }
    watch()
    return () => watcher.destroy()
  }, [isOpen])
}
