import { Engine } from '@quavella/engine/runtime/Engine'
import { project } from '@quavella/engine/testing/EngineRun'
import type { EngineLink } from '@quavella/korvane_audio_api/EngineHost'
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { Subject } from 'rxjs'
import { expect, test } from 'vitest'
import { LiveEngine } from './LiveEngine.ts'

const blob = new BufferAudioBlob([new Float32Array(1)], 48000)

/** An engine whose audio comes when `arrival` does. */
const linkWith = (arrival: Promise<void>): EngineLink => ({
  events: new Subject<FlatEvent>(),
  send() {},
  lend: () => arrival,
  hurry() {},
  takeBack() {},
  close() {},
})

test('audio that is on its way while another engine takes over arrives there', async () => {
  const closed = Promise.withResolvers<void>()
  const arrival = Promise.withResolvers<void>()
  const live = new LiveEngine(linkWith(closed.promise))
  await live.prepare(linkWith(arrival.promise))
  const lent = live.lend(1, blob)
  live.handOver(0)
  closed.reject(new Error('The sound engine has been closed'))
  arrival.resolve()
  await expect(lent).resolves.toBeUndefined()
})

/** An engine on a busy device: what it says is heard only with `deliver`. */
function openBusyEngine() {
  const said: FlatEvent[] = []
  const engine = new Engine(48000, (event) => void said.push(event))
  const events = new Subject<FlatEvent>()
  const link: EngineLink = {
    ...linkWith(Promise.resolve()),
    events,
    send: (command) => engine.handle(command),
  }
  const deliver = () => {
    for (const event of said.splice(0)) events.next(event)
  }
  const render = () => engine.render([], new Float32Array(128), new Float32Array(128), 128, 0)
  return { link, deliver, render }
}

async function openTrack() {
  const first = openBusyEngine()
  const live = new LiveEngine(first.link)
  const heard: FlatEvent[] = []
  live.events.subscribe((event) => heard.push(event))
  const tell = (command: Record<string, unknown>) =>
    live.send({ transaction: 1, runtime: 1, ...command } as unknown as FlatCommand)
  tell({ type: 'RuntimeCreate' })
  tell({ type: 'ProjectLoad', project: project([{}]) })
  const wires = [{ source: 0, destination: 0 }]
  tell({ type: 'InputRouteSet', track: 1, record: true, monitored: false, wires })
  tell({ type: 'TransportSeek', position: 8 })
  first.deliver()
  return { first, live, heard, tell }
}

test('whoever stops while another engine takes over stands where they were, and not at the start', async () => {
  const { live, heard, tell } = await openTrack()
  const next = openBusyEngine()
  await live.prepare(next.link)
  tell({ type: 'TransportPause' })
  live.handOver(0)
  next.deliver()
  const places = heard.flatMap((event) => (event.type === 'TransportReport' ? event.position : []))
  expect(places).toEqual([8, 8])
})

test('no other engine takes over before the end of a take is heard', async () => {
  const { first, live, heard, tell } = await openTrack()
  tell({ type: 'TransportRecord', position: 8 })
  first.render()
  first.deliver()
  tell({ type: 'TransportPause' })
  expect(live.memory.occupied).toBe(true)
  first.deliver()
  expect(heard.map(({ type }) => type)).toContain('AudioStreamStopEvent')
  expect(live.memory.occupied).toBe(false)
})
