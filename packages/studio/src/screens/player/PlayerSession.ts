import type { BaseStore } from '@quavella/freedux/Store'
import { BehaviorSubject } from 'rxjs'
import { PlaylistState } from '../../song/playlist/PlaylistState.ts'
import type { ProjectListItemData } from '../../song/projects/ProjectListService.ts'
import { tellFailure } from '../../ui/error_reporting/tellFailure.ts'
import type { Timeline } from '../arranger/timeline/Timeline.ts'
import type { PlayerNeeds } from './ListPlayback.ts'
import { SongTimeline } from './SongTimeline.ts'

/** Listening to one song after the other, with the picture of the current one. */
export class PlayerSession {
  /** A song plays, or will go on once the finger leaves it. */
  readonly isGoing: BehaviorSubject<boolean>
  private readonly services: PlayerNeeds
  private readonly store: BaseStore
  private readonly first: ProjectListItemData
  private readonly song: SongTimeline

  constructor(services: PlayerNeeds, store: BaseStore, first: ProjectListItemData) {
    this.services = services
    this.store = store
    this.first = first
    this.song = new SongTimeline(services, first)
    this.isGoing = new BehaviorSubject(services.audioPlayerHandler.isPlaying)
  }

  get timeline(): Timeline {
    return this.song.timeline
  }

  /** Answers how to stop. */
  connect(): () => void {
    const { services, song } = this
    const { audioPlayerHandler: player } = services
    const follow = () => this.isGoing.next(player.isPlaying || song.isScrubbing)
    const songs = this.store
      .stateStream(PlaylistState)
      .subscribe(({ currentItem = this.first }) => song.show(currentItem))
    const stops = [song.connect(), player.changes.add(follow), song.scrubs.add(follow)]
    follow()
    return () => {
      songs.unsubscribe()
      for (const stop of stops) stop()
    }
  }

  togglePlay(): void {
    const { audioPlayerHandler: player, snackBarService } = this.services
    if (this.isGoing.value) this.pause()
    else void tellFailure(snackBarService, () => player.play())
  }

  /** The song stays where it is, also when the finger that holds it leaves. */
  pause(): void {
    if (this.song.isScrubbing) this.song.letGo()
    else this.services.audioPlayerHandler.pause()
  }
}
