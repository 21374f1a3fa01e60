import { Data } from '@quavella/qutils/data'
import { sameFields } from '@quavella/qutils/equals'

/** The base of every slice's immutable state value: `class TransportState extends data<…>(SubState) {}`. */
export abstract class SubState extends Data {
  equals(other: unknown): boolean {
    return sameFields(this, other)
  }
}

/** A sub-state that the history commits, snapshots and restores. */
export abstract class UndoableSubState extends SubState {}

export type SubStateType<State> = abstract new (fields: never) => State
