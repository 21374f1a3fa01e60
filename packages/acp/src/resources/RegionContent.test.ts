/*
 * Checks which regions take over an outcome when several refer to the same content id. `openWith`
 * builds a store with one vocal track and a region for each entry, all with audio `take` but in
 * different states. The tests then either `put` new content through the store or `hydrate` a
 * project from known resources, and look at which regions are loaded or still loading.
 */
import type { Store } from '@quavella/freedux/Store'
import { BufferAudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainAudioRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { expect, test } from 'vitest'
import { AddTrack } from '../project_management/commands/AddTrack.ts'
import { AddAudioRegion } from '../project_management/commands/regionCommands.ts'
import { createProjectStore, projectOf } from '../testing/projectStore.ts'
import { audioContent } from '../user_audio/audioContent.ts'
import { ResourcesState } from './ResourcesState.ts'

const loading = AudioData.unloaded('take')
const lost = loading.copy({ blob: NonLoadedAudioBlob.unknown.copy({ failedLoading: true }) })

async function openWith(regions: Readonly<Record<string, AudioData>>): Promise<Store> {
  const store = await createProjectStore()
  await store.perform(new AddTrack('Take', Preset.empty, TrackType.vocals, { trackId: 'v' }), 'persist')
  for (const [regionId, data] of Object.entries(regions)) {
    // All regions lie at the same beat of one track. That does no harm here, as neither `put` nor
    // `hydrate` looks at positions.
    const window = { dataStart: 0, dataEnd: 1, startBeat: 0, length: 2 }
    const region = { ...plainAudioRegion, trackId: 'v', regionId, data, ...window }
    await store.perform(new AddAudioRegion(region), 'persist')
  }
  return store
}

test('audio that seemed lost sounds everywhere once it has been found for another region', async () => {
  const store = await openWith({ lost, loading })
  // Loaded content fits whatever server id a region has, and a region whose audio failed counts as
  // lacking too, so both are filled.
  await store.perform(audioContent.put(loading.copy({ blob: BufferAudioBlob.create(48000, 1, 48000) })))
  expect(projectOf(store).audioRegions.map(({ audioData }) => audioData.isLoaded)).toEqual([true, true])
})

test('audio is lost only where nobody has told of another address since', async () => {
  const store = await openWith({ loading, sent: loading.setServerId('s1') })
  // A failure holds only for the server id under which it was met. `lost` carries none, so the
  // region `loading` takes it over, while `sent` with `s1` goes on waiting.
  await store.perform(audioContent.put(lost))
  const wanted = projectOf(store).audioRegions.filter(({ audioData }) => audioData.isLoading)
  expect(wanted.map(({ id }) => id)).toEqual(['sent'])
})

test('after an undo, audio is still lost unless somebody has sent it since', async () => {
  const project = projectOf(await openWith({ loading, sent: loading.setServerId('s1') }))
  // The failed audio stands under the id that both regions share, so only the server id can keep
  // it from `sent`.
  const resources = ResourcesState.empty.copy({ resources: SortedMap.by([lost], ({ id }) => id) })
  const { audioRegions } = audioContent.hydrate(project, resources)
  const wanted = audioRegions.filter(({ audioData }) => audioData.isLoading)
  expect(wanted.map(({ id }) => id)).toEqual(['sent'])
})
