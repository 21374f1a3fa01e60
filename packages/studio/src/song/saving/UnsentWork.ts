import type { AudioCreationPlatform } from '@quavella/acp/AudioCreationPlatform'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { ResourceController } from '@quavella/acp/resources/ResourceSlice'
import { UnsentResources } from '@quavella/acp/resources/UnsentResources'
import type { StorageApi } from '@quavella/acp/storage/StorageApi'
import { KeptEntries } from '@quavella/acp/sync/KeptEntries'
import { SyncController } from '@quavella/acp/sync/SyncSlice'
import { UserState } from '@quavella/acp/user/UserState'
import type { BaseStore } from '@quavella/freedux/Store'
import { pause } from '@quavella/qutils/pause'

interface Needs {
  readonly audioEngineService: Pick<AudioCreationPlatform, 'getController'> & { readonly store: BaseStore }
  /** Where what waits is kept. */
  readonly preferences: StorageApi<string>
}

/** What the user has done in one of their songs, or in any, and the service does not have yet. */
export class UnsentWork {
  private readonly needs: Needs
  private readonly songId: string | undefined

  constructor(needs: Needs, songId?: string) {
    this.needs = needs
    this.songId = songId
  }

  /** Answers whether the service has it all. It goes on until that is so, or until the signal ends it. */
  async send(signal: AbortSignal): Promise<boolean> {
    this.needs.audioEngineService.getController(SyncController).hurry()
    while (await this.isLeft()) {
      if (signal.aborted) return false
      await pause(100, signal)
    }
    return true
  }

  private async isLeft(): Promise<boolean> {
    const { needs, songId } = this
    const { audioEngineService, preferences } = needs
    const root = audioEngineService.store.rootStateStream.value
    const resources = audioEngineService.getController(ResourceController)
    // An upload that has ended still has to be told to the others who make the song.
    if (resources.isAnythingAtRisk || resources.isSending(songId ?? root.get(ProjectState).project.id))
      return true
    if (audioEngineService.getController(SyncController).isAnythingAtRisk) return true
    const userId = root.get(UserState).user?.id
    if (userId === undefined) return false
    const kept = [KeptEntries, UnsentResources].map((kind) => kind.areLeft(preferences, userId, songId))
    return (await Promise.all(kept)).includes(true)
  }
}
