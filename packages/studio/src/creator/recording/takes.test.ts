/*
 * Plays through a take that is sung into one song while another is opened before it is committed.
 * The take is written through TakeKeeper, left on the device and recovered once its own song is
 * open again. The expectations look at the regions of the open song before and after.
 */
import { SetProject } from '@quavella/acp/project_management/commands/projectCommands'
import type { StorageKey } from '@quavella/acp/resources/StorageApi'
import type { StorageManagerFactory } from '@quavella/acp/resources/StorageManager'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { KorvaneStorageManager } from '@quavella/acp_platform/storage/KorvaneStorageManager'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { expect, test } from 'vitest'
import { openSong, recording } from '../../testing/studioStore.ts'
import { commitTake } from './commitTake.ts'
import { TakeKeeper } from './TakeKeeper.ts'

class Device extends MemoryStorage<Blob> {
  getPath(key: StorageKey) {
    return `${key}`
  }

  /**
   * Looks up by the text of the key, so two StorageKey objects with the same text mean the same
   * file.
   */
  async has(key: StorageKey) {
    return this.texts.has(`${key}`)
  }
}

/** A device that keeps the files of each project apart. */
function createDevice(): StorageManagerFactory {
  // One manager for each project id, kept between calls. Without this map a later call would get
  // an empty device, and nothing written earlier could be recovered.
  const managers = new Map<string, KorvaneStorageManager>()
  return {
    getProjectStorageManager(projectId: string) {
      const files = new Device()
      const manager = managers.get(projectId) ?? new KorvaneStorageManager(() => files)
      managers.set(projectId, manager)
      return manager
    },
  } as StorageManagerFactory
}

test('a take whose singer has opened another song waits for its own, whole', async () => {
  const { store, project, spans } = await openSong({ voice: { earlier: recording({ startBeat: 20 }) } })
  const storageManagerFactory = createDevice()
  const keeper = new TakeKeeper({ storageManagerFactory })
  const open = (song: ReturnType<typeof project>) => store.perform(new SetProject(song), 'local')
  // Both are copies of the same song, so each already holds the earlier recording at beat 20.
  const [sung, other] = [project().copy({ id: 'sung' }), project().copy({ id: 'other' })]

  const place = { trackId: 'voice', startPosition: 1, latency: 0 }
  // 72,000 samples at 48,000 a second last 1.5 seconds. They are written in two parts, one second
  // and then half a second, so that recovery has to join them. The expected span from beat 2 to
  // beat 5 fits a start at 1 second and two beats a second.
  const samples = new Float32Array(72_000).fill(0.5)
  const writer = keeper.begin('sung', place, 48_000)
  writer.add([samples.subarray(0, 48_000)])
  writer.add([samples.subarray(48_000)])
  await open(other)
  const take = { ...place, id: writer.takeId, blob: new BufferAudioBlob([samples], 48_000) }
  expect(await commitTake(take, 'sung', { store, storageManagerFactory })).toBe(false)
  await writer.leave()
  expect(project().audioRegions).toHaveLength(1)

  await open(sung)
  // The second round checks that recovering again does not place the take twice.
  for (let time = 0; time < 2; time++) {
    await keeper.recover('sung', (found) => commitTake(found, 'sung', { store, storageManagerFactory }))
  }
  expect(spans('voice')).toEqual([
    [2, 5],
    [20, 24],
  ])
})
