/*
 * Connects React components to the store that a context provides. A component names a sub-state
 * and may select a part of it; the stream of that sub-state tells React when to look again, and
 * the value is then read from the stream itself.
 */
import type { BaseStore } from '@quavella/freedux/Store'
import type { SubStateType } from '@quavella/freedux/SubState'
import { equals } from '@quavella/qutils/equals'
import { createContext, useCallback, useContext } from 'react'
import { useSyncExternalStoreWithSelector } from 'use-sync-external-store/with-selector'

export const StoreContext = createContext<BaseStore | undefined>(undefined)

export function useStore(): BaseStore {
  const store = useContext(StoreContext)
  if (!store) throw new Error('No store above this screen')
  return store
}

/**
 * Used when no `select` is given. Selected is then State, which the compiler cannot conclude here,
 * hence the cast.
 */
const whole = <State>(state: State) => state as never

/** What `select` takes from one sub-state. The screen renders again only when that has another value. */
export function useSubState<State extends object, Selected = State>(
  type: SubStateType<State>,
  select: (state: State) => Selected = whole,
): Selected {
  const stream = useStore().stateStream(type)
  // A new function would make React unsubscribe and subscribe again, so it changes only with the
  // stream.
  const subscribe = useCallback(
    (onChange: () => void) => {
      const subscription = stream.subscribe(onChange)
      return () => subscription.unsubscribe()
    },
    [stream],
  )
  // `equals` lets a `select` that builds a new object each time keep its earlier result as long as
  // the content is equal.
  return useSyncExternalStoreWithSelector(subscribe, () => stream.value, undefined, select, equals)
}
