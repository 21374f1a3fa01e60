import { Listeners } from '../motion/Listeners.ts'
import type { Loaded } from './useLoaded.ts'

/** Work that begins when this is made, and not when React shows who waits for it: React may do that twice. */
export class Loading<Value> {
  /** Done with the first answer, which may be a failure. */
  readonly ready: Promise<void>
  private readonly load: () => Promise<Value>
  private readonly changes = new Listeners()
  private loaded: Loaded<Value>

  constructor(load: () => Promise<Value>) {
    this.load = load
    this.loaded = { answer: undefined, isLoading: true, reload: () => this.attempt() }
    this.ready = this.attempt()
  }

  readonly read = (): Loaded<Value> => this.loaded
  readonly subscribe = (listener: () => void): (() => void) => this.changes.add(listener)

  private async attempt(): Promise<void> {
    this.show({ isLoading: true })
    const answer = await this.load().then(
      (value) => ({ value }),
      (error: unknown) => ({ error }),
    )
    this.show({ answer, isLoading: false })
  }

  private show(change: Partial<Loaded<Value>>): void {
    this.loaded = { ...this.loaded, ...change }
    this.changes.call()
  }
}
