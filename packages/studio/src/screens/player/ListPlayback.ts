import type { BaseStore } from '@quavella/freedux/Store'
import { equals } from '@quavella/qutils/equals'
import { BehaviorSubject } from 'rxjs'
import type { Named } from '../../services/Services.ts'
import type { SkipDirection } from '../../song/playlist/AudioPlayerHandler.ts'
import { PlaylistState } from '../../song/playlist/PlaylistState.ts'
import { tellFailure } from '../../ui/error_reporting/tellFailure.ts'

export type PlayerNeeds = Named<
  | 'AudioPlayerHandler'
  | 'PlaylistPlaybackService'
  | 'SnackBarService'
  | 'SongContentService'
  | 'SongPictureService'
>

/** Lets the user listen to the songs of a list, in its order. */
export class ListPlayback {
  /** The project that is heard. */
  readonly playingId = new BehaviorSubject<string | undefined>(undefined)
  private readonly services: PlayerNeeds
  private readonly store: BaseStore
  /** None while the list isn't known. */
  private projectIds: readonly string[] | undefined

  constructor(services: PlayerNeeds, store: BaseStore) {
    this.services = services
    this.store = store
  }

  /** Answers how to stop. */
  connect(): () => void {
    const { audioPlayerHandler } = this.services
    const follow = () => this.playingId.next(audioPlayerHandler.isPlaying ? this.currentId : undefined)
    const songs = this.store.stateStream(PlaylistState).subscribe(follow)
    const stopFollowing = audioPlayerHandler.changes.add(follow)
    return () => {
      songs.unsubscribe()
      stopFollowing()
    }
  }

  /** The list has these projects now. */
  show(projectIds: readonly string[]): void {
    const { currentId, projectIds: before = [] } = this
    const { playlistPlaybackService: playlist } = this.services
    if (equals(projectIds, this.projectIds)) return
    this.projectIds = projectIds
    // A list below another page also changes, and has nothing to do with the songs of that.
    const isOurs = currentId === undefined || before.includes(currentId) || playlist.isGuest(currentId)
    if (isOurs || before.length === 0) void playlist.syncPlaylist(projectIds)
  }

  async togglePlay(projectId: string): Promise<void> {
    const { playlistPlaybackService: playlist } = this.services
    if (projectId === this.playingId.value) await playlist.stopPlayback()
    else await this.inThisList(() => playlist.startPlayback(projectId))
  }

  async skip(direction: SkipDirection): Promise<void> {
    await this.inThisList(() => this.services.playlistPlaybackService.skipToAdjacentProject(direction))
  }

  /** Another list may have been shown since. */
  private inThisList(work: () => Promise<unknown>): Promise<boolean> {
    const { playlistPlaybackService, snackBarService } = this.services
    return tellFailure(snackBarService, async () => {
      if (this.projectIds) await playlistPlaybackService.syncPlaylist(this.projectIds)
      await work()
    })
  }

  private get currentId(): string | undefined {
    return this.store.get(PlaylistState).currentItem?.project.id
  }
}
