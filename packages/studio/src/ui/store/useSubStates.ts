import type { SubStateType } from '@quavella/freedux/SubState'
import { useStream } from './useStream.ts'
import { useStore } from './useSubState.ts'

type Types<States extends readonly object[]> = {
  readonly [Index in keyof States]: SubStateType<States[Index]>
}

/** Several whole sub-states of one root state. The screen renders again when any of them has another value. */
export const useSubStates = <States extends readonly object[]>(...types: Types<States>): States =>
  useStream(useStore().rootStateStream, (root) => types.map((type) => root.get(type)) as unknown as States)
