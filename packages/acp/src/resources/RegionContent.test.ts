import { BufferAudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/tracks/TrackType'
import { expect, test } from 'vitest'
import { AddTrack } from '../project_management/commands/AddTrack.ts'
import { AddAudioRegion } from '../project_management/commands/regionCommands.ts'
import { createProjectStore, projectOf } from '../testing/projectStore.ts'
import { audioContent } from '../user_audio/audioContent.ts'

test('audio that seemed lost sounds everywhere once it has been found for another region', async () => {
  const store = await createProjectStore()
  const wanted = AudioData.unloaded('take')
  const lost = wanted.copy({ blob: NonLoadedAudioBlob.unknown.copy({ failedLoading: true }) })
  await store.perform(new AddTrack('Take', Preset.empty, TrackType.vocals, { trackId: 'v' }), 'persist')
  for (const [regionId, data] of Object.entries({ lost, wanted })) {
    const window = { dataStart: 0, dataEnd: 1, startBeat: 0, length: 2, fadeInBeats: 0, fadeOutBeats: 0 }
    const region = { trackId: 'v', regionId, data, ...window, name: '', muted: false, regionMetadata: [] }
    await store.perform(new AddAudioRegion({ ...region, transcript: undefined }), 'persist')
  }
  await store.perform(audioContent.put(wanted.copy({ blob: BufferAudioBlob.create(48000, 1, 48000) })))
  expect(projectOf(store).audioRegions.map(({ audioData }) => audioData.isLoaded)).toEqual([true, true])
})
