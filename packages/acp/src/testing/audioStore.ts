/*
 * Builds a store around one project, with storage, engine client and note sources that the caller
 * may replace. The audio slice is made apart from the others, as the store and the caller need the
 * same instance. `SetProject` is awaited before anything is returned, so callers begin with the
 * command carried out.
 */
import { Store } from '@quavella/freedux/Store'
import type { AudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Project } from '@quavella/qproject/project/Project'
import { AudioSlice } from '../audio/AudioSlice.ts'
import type { NoteSource } from '../audio/notes/NoteSource.ts'
import { AudioState } from '../audio/state/AudioState.ts'
import { CoreSlice } from '../core/CoreSlice.ts'
import { FxRegistrySlice } from '../fx_registry/FxRegistrySlice.ts'
import { SetProject } from '../project_management/commands/projectCommands.ts'
import { ProjectManagementSlice } from '../project_management/ProjectManagementSlice.ts'
import type { StorageApi } from '../storage/StorageApi.ts'
import { CommittingHistory } from './CommittingHistory.ts'
import { MemoryStorage } from './MemoryStorage.ts'
import { SilentAudioApi } from './SilentAudioApi.ts'

/** A store with this project open, its audio slice, and the engine client that makes no sound. */
export async function createAudioStore(
  project: Project,
  {
    storage = new MemoryStorage(),
    api = new SilentAudioApi(),
    noteSources = [],
  }: { storage?: StorageApi<string>; api?: SilentAudioApi; noteSources?: readonly NoteSource[] } = {},
) {
  const saved = new Map<string, AudioBlob>()
  const slice = new AudioSlice({
    api,
    storage,
    noteSources,
    saveAudioBlob: async (blob, resourceId, projectId) => {
      // The key joins both ids, as in `song/a1`: the same resource saved for two projects makes
      // two entries, while saving it again for one project replaces the blob.
      saved.set(`${projectId}/${resourceId}`, blob)
      return blob
    },
  })
  const store = await Store.fromSlices(
    [new ProjectManagementSlice(), slice, new CoreSlice(), new FxRegistrySlice()],
    {},
    () => new CommittingHistory(),
  )
  await store.perform(new SetProject(project), 'persist')
  // `audio` is a function so that each call reads the state of that moment.
  return { store, api, slice, saved, audio: () => store.get(AudioState) }
}
