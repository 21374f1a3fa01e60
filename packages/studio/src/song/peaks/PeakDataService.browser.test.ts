import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { expect, test } from 'vitest'
import { openSong, recording } from '../../testing/studioStore.ts'
import { PeakDataService } from './PeakDataService.ts'
import { PeakDataState } from './PeakDataState.ts'

test('audio that cannot be read looks silent, and is not waited for any longer', async () => {
  const plain = recording()
  const blob = new FileAudioBlob({
    filePath: 'gone.wav',
    duration: 2,
    frames: 16_000,
    sampleRate: 8000,
    numberOfChannels: 1,
  })
  const { store } = await openSong({ a: { a1: plain.set({ audioData: plain.audioData.copy({ blob }) }) } })
  const root = store.rootStateStream
  new PeakDataService(store).generatePeakDataForProject(root.value.get(ProjectState).project)
  const peaks = () => root.value.get(PeakDataState).getByDataId(plain.audioData.id)
  await expect.poll(() => peaks()?.lengthInSeconds).toBe(0)
})
