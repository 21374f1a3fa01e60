import type { RootState } from './RootState.ts'

/** Corrects each new root state before it is published. */
export interface Invariant {
  /** Gives `after` itself when there is nothing to correct. */
  process(before: RootState, after: RootState, isHistoryOperation: boolean): RootState
}

/** Each invariant sees the state that the one before it left. */
export const processInvariants = (
  invariants: readonly Invariant[],
  before: RootState,
  after: RootState,
  isHistoryOperation: boolean,
): RootState => invariants.reduce((state, next) => next.process(before, state, isHistoryOperation), after)
