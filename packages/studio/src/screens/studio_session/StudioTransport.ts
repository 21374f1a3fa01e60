import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { ComposedPlayheadPositionState } from '@quavella/acp/audio/state/ComposedPlayheadPositionState'
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'
import { BehaviorSubject, distinctUntilChanged, map } from 'rxjs'
import type { TransportService } from '../../song/transport/TransportService.ts'
import { displayClock, type FrameClock } from '../../ui/motion/FrameClock.ts'
import { FrameLoop } from '../../ui/motion/FrameLoop.ts'
import type { Timeline } from '../arranger/timeline/Timeline.ts'

interface Parts {
  readonly store: BaseStore
  readonly audioController: Pick<AudioController, 'play' | 'pause' | 'setTimelinePosition'>
  readonly timeline: Timeline
  readonly transportService: TransportService
  readonly wakelockService: { enable(): unknown; disable(): unknown }
  readonly clock?: FrameClock
}

/** In seconds: nobody takes less than that for the song. */
const shortestRest = 0.05
/** In milliseconds: what moves with the song waits no longer after a frame, however slow that was. */
const longestPause = 50

/** Keeps the song, the timeline and everything that shows the position in step. */
export class StudioTransport {
  private readonly parts: Parts
  private readonly clock: FrameClock
  private readonly frames: FrameLoop
  /** A finger holds the song, which plays on when it lets go. */
  private resumesAfterScroll = false
  private pausing: Promise<void> = Promise.resolve()
  /** As the user sees it: also while a finger holds the song, and at once after a press. */
  readonly isPlaying = new BehaviorSubject(false)

  constructor(parts: Parts) {
    this.parts = parts
    this.clock = parts.clock ?? displayClock
    this.frames = new FrameLoop(this.clock)
  }

  /** Answers how to stop. */
  connect(): () => void {
    const { store, timeline, transportService } = this.parts
    const transport = store.stateStream(AudioState).pipe(map(({ transportState }) => transportState))
    const subscriptions = [
      transport.pipe(distinctUntilChanged()).subscribe(({ playing }) => this.follow(playing)),
      transport
        .pipe(
          map(({ playing }) => playing),
          distinctUntilChanged(),
        )
        .subscribe((playing) => this.show(playing)),
      transportService.transportPositionStream.subscribe((seconds) => {
        if (!timeline.horizontal.isScrolling) timeline.showTime(seconds)
      }),
    ]
    const stops = [
      timeline.horizontal.onStart(() => this.beginScroll()),
      timeline.horizontal.onEnd(() => void this.endScroll()),
    ]
    return () => {
      for (const subscription of subscriptions) subscription.unsubscribe()
      for (const stop of stops) stop()
      // The end of a scroll may be on its way.
      this.resumesAfterScroll = false
      this.frames.stop()
      this.parts.wakelockService.disable()
    }
  }

  async togglePlay(): Promise<void> {
    const wasPlaying = this.isPlaying.value
    this.resumesAfterScroll = false
    this.isPlaying.next(!wasPlaying)
    if (wasPlaying) return this.parts.audioController.pause()
    try {
      // A timeline that still glides rests where one presses, and the song begins there.
      if (this.parts.timeline.horizontal.isScrolling) await this.moveTo(this.shownSeconds)
      const { start } = this
      if (start !== undefined) await this.parts.audioController.setTimelinePosition(start)
      await this.parts.audioController.play()
    } catch (error) {
      this.isPlaying.next(false)
      throw error
    }
  }

  /** A timeline that still glides comes to rest there, and leads the song to where it does. */
  async moveTo(seconds: number): Promise<void> {
    await this.pausing
    this.parts.timeline.showTime(seconds)
    await this.parts.audioController.setTimelinePosition(seconds, { ignoreIfOutsideCycle: false })
  }

  /** The same at once, and the song rests there. From then on it follows whoever scrolls on. */
  async haltAt(seconds: number): Promise<void> {
    const { timeline, audioController } = this.parts
    this.resumesAfterScroll = false
    this.isPlaying.next(false)
    timeline.showTime(seconds)
    await audioController.pause()
    // The song has led the timeline back to where it paused, unless a finger pulls on.
    if (!timeline.horizontal.isScrolling) timeline.showTime(seconds)
    await audioController.setTimelinePosition(this.shownSeconds, { ignoreIfOutsideCycle: false })
  }

  /** Under the playhead. The timeline can be pulled beyond its start. */
  private get shownSeconds(): number {
    return Math.max(0, this.parts.timeline.seconds)
  }

  /** Where the song starts over, in seconds: in a cycle always, and where nothing sounds any more. Else it plays on. */
  private get start(): number | undefined {
    const root = this.parts.store.rootStateStream.value
    const { cycleState } = root.get(AudioState)
    const { tempo, trackRegions } = root.get(ProjectState).project
    if (cycleState.enabled) return tempo.beatToPosition(cycleState.rangeBeats.start)
    const rest = ComposedPlayheadPositionState.of(root).getCurrentPosition() + shortestRest
    const isOver = trackRegions.length > 0 && trackRegions.every(({ endPosition }) => endPosition < rest)
    return isOver ? 0 : undefined
  }

  /**
   * While the song plays, a position for each frame that is shown. Below an open editor, what moves with it gets half
   * of the time at the most: a key that is pressed waits for the end of a frame that has begun.
   */
  private follow(playing: boolean): void {
    this.frames.stop()
    this.publish()
    if (!playing) return
    const { clock, parts } = this
    let pausesUntil = 0
    this.frames.run(() => {
      const start = clock.now
      if (start < pausesUntil && parts.timeline.isEditorOpen) return true
      this.publish()
      // Comes once the frame has been drawn.
      setTimeout(() => {
        pausesUntil = clock.now + Math.min(clock.now - start, longestPause)
      })
      return true
    })
  }

  private publish(): void {
    const playhead = ComposedPlayheadPositionState.of(this.parts.store.rootStateStream.value)
    this.parts.transportService.updatePosition(playhead.getCurrentPosition())
  }

  private show(playing: boolean): void {
    this.isPlaying.next(playing || this.resumesAfterScroll)
    if (playing) this.parts.wakelockService.enable()
    else this.parts.wakelockService.disable()
  }

  private beginScroll(): void {
    if (!this.isPlaying.value || this.resumesAfterScroll) return
    this.resumesAfterScroll = true
    this.pausing = this.parts.audioController.pause()
  }

  private async endScroll(): Promise<void> {
    await this.pausing
    const { timeline, audioController } = this.parts
    await audioController.setTimelinePosition(this.shownSeconds)
    if (!this.resumesAfterScroll || timeline.horizontal.isScrolling) return
    this.resumesAfterScroll = false
    await audioController.play()
  }
}
