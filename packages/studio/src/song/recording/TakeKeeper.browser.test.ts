/*
 * Checks in a browser that takes written through one keeper are found through another, as if two
 * pages shared the device's storage.
 */
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { KorvaneStorageManagerFactory } from '@quavella/acp_platform/storage/KorvaneStorageManagerFactory'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { expect, test } from 'vitest'
import { TakeKeeper } from './TakeKeeper.ts'

/** Each for a page of its own. */
async function createKeepers(): Promise<[TakeKeeper, TakeKeeper]> {
  const { store } = await createHistoryStore()
  const create = () => {
    // The store is shared, so both keepers look into the same user's ideas, but each through a
    // factory of its own.
    const storageManagerFactory = new KorvaneStorageManagerFactory()
    return new TakeKeeper({ audioEngineService: { store }, storageManagerFactory })
  }
  return [create(), create()]
}

test('a take that another page left behind is found also by one that has looked into the song before', async () => {
  const [here, there] = await createKeepers()
  const song = createUuid()
  expect(await here.hasTakes(song)).toBe(false)
  const writer = there.begin(song, { trackId: 'voice', startPosition: 1, latency: 0 }, 48_000)
  // 48,000 frames at 48,000 a second fill one piece, so it is written at once.
  writer.add([new Float32Array(48_000)])
  // Waits for the writes, then gives the lock back, which `recover` needs before it reads the
  // take.
  await writer.leave()
  const frames: number[] = []
  await here.recover(song, async ({ blob }) => frames.push(blob.frames))
  expect(frames).toEqual([48_000])
})

test('a take is found also while another page notes how far it has come', async () => {
  const [here, there] = await createKeepers()
  const song = createUuid()
  const writer = there.begin(song, { trackId: 'voice', startPosition: 1, latency: 0 }, 48_000)
  writer.add([new Float32Array(48_000)])
  await writer.reach('kept')
  for (let note = 0; note < 100; note++) {
    // The song is known only from the note being rewritten: read as empty, it would leave "" and
    // the take would be missed.
    const [isFound] = await Promise.all([here.hasTakes(song), writer.reach('kept')])
    expect(isFound).toBe(true)
  }
  await writer.forget()
})
