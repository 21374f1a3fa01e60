import type { BaseStore } from '@quavella/freedux/Store'
import type { SubStateType } from '@quavella/freedux/SubState'
import { createContext, useContext } from 'react'
import { useStream } from './useStream.ts'

export const StoreContext = createContext<BaseStore | undefined>(undefined)

export function useStore(): BaseStore {
  const store = useContext(StoreContext)
  if (!store) throw new Error('No store above this screen')
  return store
}

/** What `select` takes from one sub-state. The screen renders again only when that has another value. */
export const useSubState = <State extends object, Selected = State>(
  type: SubStateType<State>,
  select?: (state: State) => Selected,
): Selected => useStream(useStore().stateStream(type), select)
