import type { LatestValueStream } from '@quavella/freedux/StateStream'
import { equals } from '@quavella/qutils/equals'
import { useCallback, useLayoutEffect, useRef } from 'react'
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
  // React would make all of it anew, and at one go. So what it begins with holds until it is shown.
  const first = useRef<{ readonly value: Value } | undefined>({ value: stream.value })
  useLayoutEffect(() => {
    first.current = undefined
  }, [])
  const read = () => (first.current ?? stream).value
  return useSyncExternalStoreWithSelector(subscribe, read, undefined, select, equals)
}
