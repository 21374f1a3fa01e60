import type { ReactElement } from 'react'
import type { Loaded } from '../loading/useLoaded.ts'
import { Listeners } from '../motion/Listeners.ts'

/** Where one can be in the app. */
export interface Place {
  /** Below the app's own folder: "/home". */
  readonly path: string
  /** With its "?", or empty. */
  readonly query: string
  /** What the screen takes besides. */
  readonly extra: object | undefined
}

export type BuildScreen = (place: Place) => Promise<ReactElement>

let lastId = 0

/** A place that somebody has opened. Its screen is made once, whatever React does with it. */
export class Page {
  readonly id = ++lastId
  readonly place: Place
  /** How many pages lie below it. */
  readonly depth: number
  /** Done when the screen is there, or the reason why there is none. */
  readonly ready: Promise<void>
  /** What it was left with, once it is. */
  readonly result: Promise<unknown>
  readonly leave: (result?: unknown) => void
  private readonly build: BuildScreen
  private readonly changes = new Listeners()
  private loaded: Loaded<ReactElement>

  constructor(place: Place, depth: number, build: BuildScreen) {
    this.place = place
    this.depth = depth
    this.build = build
    this.loaded = { answer: undefined, isLoading: true, reload: () => this.load() }
    const { promise, resolve } = Promise.withResolvers<unknown>()
    this.result = promise
    this.leave = resolve
    this.ready = this.load()
  }

  readonly read = (): Loaded<ReactElement> => this.loaded
  readonly subscribe = (listener: () => void): (() => void) => this.changes.add(listener)

  private async load(): Promise<void> {
    this.show({ isLoading: true })
    const answer = await this.build(this.place).then(
      (value) => ({ value }),
      (error: unknown) => ({ error }),
    )
    this.show({ answer, isLoading: false })
  }

  private show(change: Partial<Loaded<ReactElement>>): void {
    this.loaded = { ...this.loaded, ...change }
    this.changes.call()
  }
}
