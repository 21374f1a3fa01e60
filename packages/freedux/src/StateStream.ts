import { equals } from '@quavella/qutils/equals'
import { BehaviorSubject, distinctUntilChanged, map, Observable } from 'rxjs'
import type { RootState } from './RootState.ts'

/** A stream that always has a current value, which a new listener gets first. */
export type LatestValueStream<Value> = Observable<Value> & { readonly value: Value }

/** One view of the root state that tells only of values that differ from the one before. */
export class StateStream<State> extends Observable<State> {
  private readonly root: LatestValueStream<RootState>
  private readonly read: (root: RootState) => State

  constructor(root: LatestValueStream<RootState>, read: (root: RootState) => State) {
    const changes = new BehaviorSubject(read(root.value))
    root.pipe(map(read), distinctUntilChanged<State>(equals)).subscribe(changes)
    super((subscriber) => changes.subscribe(subscriber))
    this.root = root
    this.read = read
  }

  /** Read from the current root state, so that the values of two streams always belong together. */
  get value(): State {
    return this.read(this.root.value)
  }
}

/** One shared stream for each type asked for. */
export class StateStreamProvider {
  private readonly root: LatestValueStream<RootState>
  private readonly streams = new Map<unknown, StateStream<unknown>>()

  constructor(root: LatestValueStream<RootState>) {
    this.root = root
  }

  getOrCreateStream<State>(type: unknown, read: (root: RootState) => State): StateStream<State> {
    const stream = this.streams.get(type) ?? new StateStream(this.root, read)
    this.streams.set(type, stream)
    return stream as StateStream<State>
  }
}
