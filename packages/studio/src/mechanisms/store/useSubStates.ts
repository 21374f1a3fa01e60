/*
 * Reads several sub-states at once from the root state's stream, so that a component gets them
 * from the same root state and not from separate streams.
 */
import type { RootState } from '@quavella/freedux/RootState'
import type { SubStateType } from '@quavella/freedux/SubState'
import { equals } from '@quavella/qutils/equals'
import { useCallback } from 'react'
import { useSyncExternalStoreWithSelector } from 'use-sync-external-store/with-selector'
import { useStore } from './useSubState.ts'

/**
 * Keeps the order and the number: for the states [A, B] it asks for the types of A and B, and the
 * hook returns [A, B].
 */
type Types<States extends readonly object[]> = {
  readonly [Index in keyof States]: SubStateType<States[Index]>
}

/** Several whole sub-states of one root state. The screen renders again when any of them has another value. */
export function useSubStates<States extends readonly object[]>(...types: Types<States>): States {
  const { rootStateStream } = useStore()
  const subscribe = useCallback(
    (onChange: () => void) => {
      const subscription = rootStateStream.subscribe(onChange)
      return () => subscription.unsubscribe()
    },
    [rootStateStream],
  )
  // Makes a new array on every call. Compared by identity it would differ each time; `equals`
  // keeps the former array when nothing in it has changed.
  const select = (root: RootState) => types.map((type) => root.get(type)) as unknown as States
  return useSyncExternalStoreWithSelector(subscribe, () => rootStateStream.value, undefined, select, equals)
}
