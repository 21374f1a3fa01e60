/**
 * A value that is set later, and may be set again; readers wait for the first one.
 * @public For services that are asked before they are ready.
 */
export class AsyncLate<Value> {
  private latest: Value | undefined
  private readonly isSet = Promise.withResolvers<void>()

  set(value: Value): void {
    this.latest = value
    this.isSet.resolve()
  }

  get value(): Promise<Value> {
    return this.isSet.promise.then(() => this.latest as Value)
  }
}
