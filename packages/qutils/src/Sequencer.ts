/** Runs asynchronous functions strictly one after another, in the order in which they were handed over. */
export class Sequencer {
  private tail = Promise.resolve()

  /** Never calls `start` at once. A failure reaches only this caller; what waits behind it still runs. */
  run<Value>(start: () => Value | PromiseLike<Value>): Promise<Value> {
    const { promise, resolve } = Promise.withResolvers<void>()
    const result = this.tail.then(() => {
      let value: Value | PromiseLike<Value>
      try {
        value = start()
      } catch (error) {
        resolve()
        throw error
      }
      if (isPromise(value))
        value.then(
          () => resolve(),
          () => resolve(),
        )
      else resolve()
      return value
    })
    this.tail = promise
    return result
  }
}

const isPromise = (value: unknown): value is PromiseLike<unknown> =>
  typeof (value as PromiseLike<unknown> | undefined)?.then === 'function'
