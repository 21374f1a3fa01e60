/*
 * Runs an engine behind the worker's messages: commands come in and events go out through the
 * worker itself, while audio is ordered and supplied through the separate port that the first
 * message brings.
 */
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import { Engine } from '../runtime/Engine.ts'
import type { SoundsAddress } from './ports.ts'

declare function postMessage(event: FlatEvent, transfer: ArrayBuffer[]): void
declare function addEventListener(
  type: 'message',
  listener: (message: { readonly data: Start | FlatCommand }) => void,
): void

/** The first message. */
interface Start extends SoundsAddress {
  readonly sampleRate: number
}

/** 16 MB. */
const mostSamples = 2 ** 22

/** The engine in a worker, for renders that nobody hears. */
let engine: Engine | undefined

addEventListener('message', ({ data }) => {
  if (data.type === 'Sounds') engine = open(data)
  else engine?.handle(data)
})

function open({ sampleRate, port }: Start): Engine {
  const opened = new Engine(sampleRate, (event, transfer) => postMessage(event, transfer ?? []), {
    order: (wanted, transfer) => port.postMessage(wanted, transfer),
    mostSamples,
  })
  // Setting `onmessage` also starts the port, so audio can arrive from here on.
  port.onmessage = ({ data }) => opened.supply(data)
  return opened
}
