import type { ReactElement } from 'react'
import { Loading } from '../loading/Loading.ts'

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

/** A place that somebody has opened. */
export class Page {
  readonly id = ++lastId
  readonly place: Place
  /** How many pages lie below it. */
  readonly depth: number
  readonly screen: Loading<ReactElement>
  /** What it was left with, once it is. */
  readonly result: Promise<unknown>
  readonly leave: (result?: unknown) => void

  constructor(place: Place, depth: number, build: BuildScreen) {
    this.place = place
    this.depth = depth
    this.screen = new Loading(() => build(place))
    const { promise, resolve } = Promise.withResolvers<unknown>()
    this.result = promise
    this.leave = resolve
  }
}
