import type { LatestValueStream } from '@quavella/freedux/StateStream'
import { equals } from '@quavella/qutils/equals'
import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { useSyncExternalStoreWithSelector } from 'use-sync-external-store/with-selector'

const whole = <Value>(value: Value) => value as never

/** What `select` takes from the latest value. The screen renders again only when that has another value. */
export function useStream<Value, Selected = Value>(
  stream: LatestValueStream<Value>,
  select: (value: Value) => Selected = whole,
): Selected {
  const subscribe = useCallback(
    (onChange: () => void) => {
      const subscription = stream.subscribe(onChange)
      return () => subscription.unsubscribe()
    },
    [stream],
  )
  // A new page is made in pieces, between which touches get their turn. Were it to follow what changes meanwhile,
  // React would make all of it anew, and at one go.
  const [first] = useState(() => stream.value)
  const isShown = useRef(false)
  useLayoutEffect(() => {
    isShown.current = true
  }, [])
  const read = () => (isShown.current ? stream.value : first)
  return useSyncExternalStoreWithSelector(subscribe, read, undefined, select, equals)
}
