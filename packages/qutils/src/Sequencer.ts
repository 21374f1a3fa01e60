/** Runs asynchronous functions strictly one after another, in the order in which they were handed over. */
export class Sequencer {
  private tail = Promise.resolve()

  /** Never calls `start` at once. A failure reaches only this caller; what waits behind it still runs. */
  run<Value>(start: () => Value | PromiseLike<Value>): Promise<Value> {
    const { promise, resolve } = Promise.withResolvers<void>()
    // Not `then(resolve, resolve)`: a failure that nobody handles must still surface.
    const result = this.tail.then(start).finally(resolve)
    this.tail = promise
    return result
  }
}
