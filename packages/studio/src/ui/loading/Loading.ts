import { Listeners } from '@quavella/qutils/Listeners'
import type { Loaded } from './useLoaded.ts'

/** Work that begins when this is made, and not when React shows who waits for it: React may do that twice. */
export class Loading<Value> {
  /** Done with the first answer, which may be a failure. */
  readonly ready: Promise<void>
  private readonly load: () => Promise<Value>
  private readonly changes = new Listeners()
  private loaded: Loaded<Value>
  private running: Promise<void> | undefined

  constructor(load: () => Promise<Value>) {
    this.load = load
    this.loaded = { answer: undefined, isLoading: true, reload: () => this.attemptOnce() }
    this.ready = this.attemptOnce()
  }

  readonly read = (): Loaded<Value> => this.loaded
  readonly subscribe = (listener: () => void): (() => void) => this.changes.add(listener)

  /** Whoever asks again in the midst of an attempt waits for that one. */
  private attemptOnce(): Promise<void> {
    this.running ??= this.attempt().finally(() => {
      this.running = undefined
    })
    return this.running
  }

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
