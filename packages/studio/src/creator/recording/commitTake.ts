/*
 * Stores the audio of a take with the open project and places it on the timeline, unless a region
 * already uses it.
 */
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { StorageManagerFactory } from '@quavella/acp/resources/StorageManager'
import { keepWithProject } from '@quavella/acp/user_audio/audioFiles'
import type { BaseStore } from '@quavella/freedux/Store'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { ignored } from '@quavella/qutils/promises'
import { t } from '../../i18n/strings.ts'
import { placeTake } from './placeTake.ts'
import type { Take } from './Take.ts'

interface Parts {
  readonly store: BaseStore
  readonly storageManagerFactory: StorageManagerFactory
}

/** Makes a take a part of the open project. Fails afterwards when the device has no room for it. */
export async function commitTake(take: Take, { store, storageManagerFactory }: Parts): Promise<void> {
  const { id, blob } = take
  const { project } = store.rootStateStream.value.get(ProjectState)
  const audioData = new AudioData({ id, blob })
  const kept = keepWithProject(audioData, storageManagerFactory.getProjectStorageManager(project.id))
  // Waits for the storing to end, but lets a failure pass for now, so that the take still reaches
  // the timeline when its file could not be kept.
  await ignored(kept)
  // The audio carries the id of the take, so committing the same take again finds its region and
  // adds no second one.
  const isThere = project.tracks.values.some(({ regions }) => regions.some(({ data }) => data.id === id))
  if (!isThere) {
    const presets = store.rootStateStream.value.get(PresetsState)
    await store.perform(placeTake(audioData, take, presets), 'persist', t.contributor.addRecording)
  }
  // Awaited a second time to hand a storage failure to the caller, after the take has been placed.
  await kept
}
