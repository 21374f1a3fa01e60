import { HistoryState } from '@quavella/acp/history/HistoryState'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { AddAudioRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { StorageManagerFactory } from '@quavella/acp/storage/StorageManager'
import { keepWithProject } from '@quavella/acp/user_audio/audioFiles'
import { type Command, program } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { filter, firstValueFrom, map } from 'rxjs'
import { t } from '../../i18n/strings.ts'
import { onlyIn } from '../edit/onlyIn.ts'
import { PeakData } from '../peaks/PeakData.ts'
import { SetPeakData } from '../peaks/PeakDataState.ts'
import { placeTake } from './placeTake.ts'
import { settleTake } from './settleTake.ts'
import type { Take } from './Take.ts'

interface Parts {
  readonly store: BaseStore
  readonly storageManagerFactory: StorageManagerFactory
}

/**
 * Makes a take a part of the project in which it was sung. Answers false when the device has to keep it all the same,
 * since the user has opened another project meanwhile, and fails afterwards when there is no room for it.
 */
export async function commitTake(
  take: Take,
  projectId: string,
  { store, storageManagerFactory }: Parts,
): Promise<boolean> {
  const { id, blob } = take
  if (take.isPlaced) {
    if (isSent(id, projectId, store) !== true) return false
    if (await settleTake(take, projectId, store)) return true
  }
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

/** Whether the service has heard of a take that was placed. None once its project is closed: nobody knows then. */
function isSent(takeId: string, projectId: string, store: BaseStore): boolean | undefined {
  const root = store.rootStateStream.value
  if (root.get(ProjectState).project.id !== projectId) return undefined
  const isTake = (op: Command<unknown>) => op instanceof AddAudioRegion && op.data.id === takeId
  return !root.get(HistoryState).unacknowledged.some(({ ops }) => ops.some(isTake))
}

/** Done when the service has heard of a take that was placed. Answers false when its project is closed before that. */
export async function untilSent(takeId: string, projectId: string, store: BaseStore): Promise<boolean> {
  const answers = store.stateStream(HistoryState).pipe(map(() => isSent(takeId, projectId, store)))
  return (await firstValueFrom(answers.pipe(filter((answer) => answer !== false)))) === true
}
