import { Listeners } from '@quavella/qutils/Listeners'
import type { SongContent, SongContentService } from '../../song/peaks/SongContentService.ts'
import type { AudioPlayerHandler } from '../../song/playlist/AudioPlayerHandler.ts'
import type { PlaylistPlaybackService } from '../../song/playlist/PlaylistPlaybackService.ts'
import type { ProjectListItemData } from '../../song/projects/ProjectListService.ts'
import type { SongPictureService } from '../../song/projects/SongPictureService.ts'
import { CompositionAreaState } from '../../song/workspace/CompositionAreaState.ts'
import { tellFailure } from '../../ui/error_reporting/tellFailure.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'
import { Timeline, type TimelineContent } from '../arranger/timeline/Timeline.ts'

interface Parts {
  readonly audioPlayerHandler: AudioPlayerHandler
  readonly playlistPlaybackService: Pick<PlaylistPlaybackService, 'setFloatingPlayerVisibilitySuppressed'>
  readonly snackBarService: Pick<SnackBarService, 'showSnackBarAndReportError'>
  readonly songContentService: Pick<SongContentService, 'load'>
  readonly songPictureService: Pick<SongPictureService, 'keepSeen'>
}

/** The whole mix is as wide as the view. */
function contentOf(
  { project, mixDuration = 0 }: ProjectListItemData,
  content?: SongContent,
): TimelineContent {
  const { empty } = CompositionAreaState
  return {
    project: content?.project ?? project,
    area: mixDuration > 0 ? empty.copy({ viewportInSeconds: mixDuration }) : empty,
    topEditor: undefined,
    openSheet: undefined,
    cycle: undefined,
    peaks: content?.peaks,
  }
}

/** The picture of a finished song, which moves as it plays. A finger that drags it holds the song and moves it. */
export class SongTimeline {
  readonly timeline: Timeline
  readonly scrubs = new Listeners()
  private readonly parts: Parts
  /** A finger holds a song that was playing. */
  isScrubbing = false
  private shown: ProjectListItemData | undefined
  /** Ends the search for what the shown song holds. */
  private look = new AbortController()

  constructor(parts: Parts, item: ProjectListItemData) {
    this.parts = parts
    this.timeline = new Timeline(contentOf(item), { hasRuler: false })
  }

  /** Its notes and recordings follow as they come. */
  show(item: ProjectListItemData): void {
    if (item === this.shown) return
    this.shown = item
    this.look.abort()
    this.look = new AbortController()
    this.timeline.show(contentOf(item))
    void this.fill(item, this.look.signal)
  }

  /** Answers how to stop, which lets a song go on that is still held. */
  connect(): () => void {
    const { timeline } = this
    const { horizontal } = timeline
    const { audioPlayerHandler: player, playlistPlaybackService } = this.parts
    const follow = (seconds: number) => {
      if (!horizontal.isScrolling) timeline.showTime(seconds)
    }
    const positions = player.positionStream.subscribe(follow)
    const stops = [
      horizontal.onStart(() => this.beginScroll()),
      horizontal.onEnd(() => void this.endScroll()),
    ]
    return () => {
      positions.unsubscribe()
      for (const stop of stops) stop()
      this.look.abort()
      this.shown = undefined
      if (this.isScrubbing) void this.endScroll()
      void playlistPlaybackService.setFloatingPlayerVisibilitySuppressed(false)
    }
  }

  /** The song stays where it is held, and no longer goes on by itself. */
  letGo(): void {
    this.setScrubbing(false)
  }

  private async fill(item: ProjectListItemData, signal: AbortSignal): Promise<void> {
    const { songContentService, songPictureService } = this.parts
    const onChange = (content: SongContent) => this.timeline.show(contentOf(item, content))
    const content = await songContentService.load(item.project, { signal, onChange })
    if (!signal.aborted) songPictureService.keepSeen(item, content)
  }

  private setScrubbing(isScrubbing: boolean): void {
    this.isScrubbing = isScrubbing
    this.scrubs.call()
    void this.parts.playlistPlaybackService.setFloatingPlayerVisibilitySuppressed(isScrubbing)
  }

  private beginScroll(): void {
    const { audioPlayerHandler: player } = this.parts
    if (!player.isPlaying) return
    this.setScrubbing(true)
    player.pause()
  }

  private async endScroll(): Promise<void> {
    const { audioPlayerHandler: player, snackBarService } = this.parts
    player.seek(Math.max(0, this.timeline.seconds))
    if (!this.isScrubbing) return
    await tellFailure(snackBarService, () => player.play())
    this.setScrubbing(false)
  }
}
