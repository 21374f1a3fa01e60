import { equals } from '@quavella/qutils/equals'
import type { Lens } from './Lens.ts'
import type { SubStateType } from './SubState.ts'

/** The whole application state: one immutable sub-state for each type that the slices contribute. */
export class RootState {
  private readonly subStates: ReadonlyMap<unknown, object>

  private constructor(subStates: ReadonlyMap<unknown, object>) {
    this.subStates = subStates
  }

  static of(subStates: readonly object[]): RootState {
    return new RootState(new Map()).setAll(subStates)
  }

  static lens<State extends object>(type: SubStateType<State>): Lens<RootState, State> {
    return { get: (root) => root.get(type), set: (root, state) => root.set(type, state) }
  }

  get<State extends object>(type: SubStateType<State>): State {
    const state = this.subStates.get(type)
    if (!state) throw new Error(`RootState does not contain a state slice of type ${type.name}`)
    return state as State
  }

  set<State extends object>(type: SubStateType<State>, state: State): RootState {
    return this.subStates.get(type) === state ? this : new RootState(new Map(this.subStates).set(type, state))
  }

  /** Each sub-state replaces the one of its own type. */
  setAll(subStates: readonly object[]): RootState {
    const changes = subStates.map((state) => [state.constructor, state] as const)
    return new RootState(new Map([...this.subStates, ...changes]))
  }

  /** The sub-states of a family, such as the undoable ones. */
  getSubStates<State extends object>(family: SubStateType<State>): readonly State[] {
    return [...this.subStates.values()].filter((state): state is State => state instanceof family)
  }

  /** @public For whoever compares two stores. */
  equals(other: unknown): boolean {
    return (
      other instanceof RootState &&
      this.subStates.size === other.subStates.size &&
      [...this.subStates].every(([type, state]) => equals(state, other.subStates.get(type)))
    )
  }
}
