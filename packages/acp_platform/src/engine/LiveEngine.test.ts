import type { EngineLink } from '@quavella/korvane_audio_api/EngineHost'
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
