import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { KorvaneStorageManagerFactory } from '@quavella/acp_platform/storage/KorvaneStorageManagerFactory'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { expect, test } from 'vitest'
import { TakeKeeper } from './TakeKeeper.ts'

test('a take that another page left behind is found also by one that has looked into the song before', async () => {
  const { store } = await createHistoryStore()
  const [here, there] = [0, 1].map(() => {
    const storageManagerFactory = new KorvaneStorageManagerFactory()
    return new TakeKeeper({ audioEngineService: { store }, storageManagerFactory })
  }) as [TakeKeeper, TakeKeeper]
  const song = createUuid()
  expect(await here.hasTakes(song)).toBe(false)
  const writer = there.begin(song, { trackId: 'voice', startPosition: 1, latency: 0 }, 48_000)
  writer.add([new Float32Array(48_000)])
  await writer.leave()
  const frames: number[] = []
  await here.recover(song, async ({ blob }) => frames.push(blob.frames))
  expect(frames).toEqual([48_000])
})
