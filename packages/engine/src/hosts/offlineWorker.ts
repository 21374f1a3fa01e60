import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import { Engine } from '../runtime/Engine.ts'

declare function postMessage(event: FlatEvent, transfer: ArrayBuffer[]): void
declare function addEventListener(
  type: 'message',
  listener: (message: { readonly data: number | FlatCommand }) => void,
): void

/** The engine in a worker, for renders that nobody hears. Its first message is the sample rate. */
let engine: Engine | undefined

addEventListener('message', ({ data }) => {
  if (typeof data === 'number')
    engine = new Engine(data, (event, transfer) => postMessage(event, transfer ?? []))
  else engine?.handle(data)
})
