import { ValueData } from '@quavella/qutils/data'

/** The base of every slice's immutable state value: `class TransportState extends data<…>(SubState) {}`. */
export abstract class SubState extends ValueData {}

/** A sub-state that the history commits, snapshots and restores. */
export abstract class UndoableSubState extends SubState {}

export type SubStateType<State> = abstract new (fields: never) => State
