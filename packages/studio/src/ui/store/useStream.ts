import type { LatestValueStream } from '@quavella/freedux/StateStream'
import { equals } from '@quavella/qutils/equals'
import { useCallback } from 'react'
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
  return useSyncExternalStoreWithSelector(subscribe, () => stream.value, undefined, select, equals)
}
