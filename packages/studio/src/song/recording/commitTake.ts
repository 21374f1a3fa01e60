import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import type { StorageManagerFactory } from '@quavella/acp/storage/StorageManager'
import { keepWithProject } from '@quavella/acp/user_audio/audioFiles'
import { program } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { t } from '../../i18n/strings.ts'
import { onlyIn } from '../edit/onlyIn.ts'
import { PeakData } from '../peaks/PeakData.ts'
import { SetPeakData } from '../peaks/PeakDataState.ts'
import { placeTake } from './placeTake.ts'
import type { Take } from './Take.ts'

interface Parts {
  readonly store: BaseStore
  readonly storageManagerFactory: StorageManagerFactory
}

/**
 * Makes a take a part of the project in which it was sung. Answers false when the user has opened another one
 * meanwhile, and fails afterwards when the device has no room for it.
 */
export async function commitTake(
  take: Take,
  projectId: string,
  { store, storageManagerFactory }: Parts,
): Promise<boolean> {
  const { id, blob } = take
  const sung = new AudioData({ id, blob })
  const kept = keepWithProject(sung, storageManagerFactory.getProjectStorageManager(projectId))
  const audioData = await kept.catch(() => sung)
  const presets = store.rootStateStream.value.get(PresetsState)
  const edit = program(function* () {
    const { tracks } = yield* new GetProject()
    const isThere = tracks.values.some(({ regions }) => regions.some(({ data }) => data.id === id))
    if (isThere) return true
    // The preview's wave goes now, and to read the file takes a moment.
    yield* new SetPeakData(id, PeakData.create().append(blob.channels, 0, blob.sampleRate))
    yield* placeTake(audioData, take, presets)
    return true
  })
  const isPlaced = await store.perform(onlyIn(projectId, edit), 'persist', t.contributor.addRecording)
  await kept
  return isPlaced ?? false
}
