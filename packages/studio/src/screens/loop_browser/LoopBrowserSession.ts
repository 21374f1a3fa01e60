/*
 * Runs the loop browser behind its screen: search text and tags become results and
 * recommendations, a preview lane is kept in the timeline, and chosen loops are taken into the
 * song. Searching and toggling tags only perform commands; the store's state stream brings the
 * change back, and the outcome is published in subjects for a view to observe. The function that
 * connect() returns ends all this again. addingLoop serves as a lock: while it holds a loop, a
 * second add is turned down and the lane is left to addLoopToSong.
 */
import type { AudioPreviewController } from '@quavella/acp/audio/mixdown/AudioPreviewController'
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import type { LoopsController } from '@quavella/acp/loops/LoopsController'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'
import { equals } from '@quavella/qutils/equals'
import { ignored } from '@quavella/qutils/promises'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { BehaviorSubject, combineLatest, distinctUntilChanged, map, type Subscription } from 'rxjs'
import type { ErrorReportingService } from '../../app/error_reporting/ErrorReportingService.ts'
import type { TrackingService } from '../../app/tracking/TrackingService.ts'
import type { FavouriteLoopsService } from '../../song/loops/FavouriteLoopsService.ts'
import {
  LoopBrowserState,
  ResetLoopBrowserState,
  SetLoopSearchQuery,
  SetSelectedTagNames,
} from '../../song/loops/LoopBrowserState.ts'
import type { LoopRecommendationService } from '../../song/loops/LoopRecommendationService.ts'
import type { LoopSearchService } from '../../song/loops/LoopSearchService.ts'
import { previewTrackId } from '../../song/loops/previewTrack.ts'
import type { TransportService } from '../../song/transport/TransportService.ts'
import { ErrorClass } from '../../ui/error_reporting/ErrorClass.ts'
import type { AnimationValue } from '../../ui/motion/AnimationValue.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'
import { addLoopToSong } from './addLoopToSong.ts'
import { LoopPreview } from './LoopPreview.ts'
import { removePreviewLane, showPreviewLane } from './previewLane.ts'

/**
 * Several services are narrowed to the methods that are called, be it here or in LoopPreview and
 * addLoopToSong, which get this whole object spread into their own needs.
 */
export interface LoopBrowserNeeds {
  readonly store: BaseStore
  readonly audioController: Pick<AudioController, 'play' | 'setCycleState' | 'setTimelinePosition'>
  readonly audioPreviewController: Pick<AudioPreviewController, 'startPreview' | 'stopPreview'>
  readonly loopsController: LoopsController
  readonly errorReportingService: Pick<ErrorReportingService, 'reportException'>
  readonly favouriteLoopsService: FavouriteLoopsService
  readonly loopRecommendationService: Pick<LoopRecommendationService, 'getLoopRecommendations'>
  readonly loopSearchService: LoopSearchService
  readonly snackBarService: Pick<SnackBarService, 'showSnackBar'>
  readonly trackingService: Pick<TrackingService, 'logEvent'>
  readonly transportService: TransportService
  /** Moves the preview lane of the timeline while a loop becomes a track. */
  readonly addLoop: AnimationValue
  /**
   * Called with the new track's id once the track has taken the lane's place.
   */
  readonly timeline: { showTrack(trackId: string): void }
}

/** What the loop browser finds and does while it is open, outside of rendering. */
export class LoopBrowserSession {
  /** None before the first search of the catalogue. */
  readonly results = new BehaviorSubject<readonly Loop1[] | undefined>(undefined)
  /**
   * Emptied as soon as there is a search text.
   */
  readonly recommendations = new BehaviorSubject<readonly Loop1[]>([])
  /** The loop that is on its way into the song. */
  readonly addingLoop = new BehaviorSubject<Loop1 | undefined>(undefined)
  readonly preview: LoopPreview
  private readonly needs: LoopBrowserNeeds
  /**
   * Read after the awaits in add(): if the browser was closed meanwhile, the lane must not come
   * back.
   */
  private isOpen = false
  /** Counts how often recommendations were asked for: only the last answer counts. */
  private refreshes = 0

  constructor(needs: LoopBrowserNeeds) {
    this.needs = needs
    this.preview = new LoopPreview({
      ...needs,
      onFailure: (error, { name }) => this.tellOfFailure(error, `Failed to preview loop ${name}`),
    })
  }

  /** Answers how to close it. */
  connect(): () => void {
    const { store, favouriteLoopsService } = this.needs
    this.isOpen = true
    void ignored(favouriteLoopsService.refreshFavouriteLoops())
    const stopPreview = this.preview.connect()
    const subscriptions = [this.followSearch(), this.followLane()]
    return () => {
      this.isOpen = false
      stopPreview()
      // Ended before the lane is removed. Otherwise followLane would notice that the lane is gone
      // and show it again.
      for (const subscription of subscriptions) subscription.unsubscribe()
      void store.perform(removePreviewLane, 'local')
      void store.perform(new ResetLoopBrowserState({ keepsSearch: true }))
    }
  }

  search(text: string): void {
    void this.needs.store.perform(new SetLoopSearchQuery(text))
  }

  toggleTag(key: string): void {
    const { selectedTagNames: names } = this.state.get(LoopBrowserState)
    const isSelected = names.includes(key)
    // With a and b selected, toggling b leaves a, and toggling c gives a, b, c. Either way it is a
    // new array; the one in the state stays as it is.
    const selected = isSelected ? names.filter((name) => name !== key) : [...names, key]
    void this.needs.store.perform(new SetSelectedTagNames(selected))
  }

  /**
   * A failure is reported and shown rather than passed on, so callers needn't catch it.
   */
  async toggleFavourite(isFavourite: boolean, loop: Loop1): Promise<void> {
    try {
      await this.needs.favouriteLoopsService.toggleFavouriteLoop(isFavourite, loop)
    } catch (error) {
      this.tellOfFailure(error, `Failed to change favourite loop ${loop.name}`)
    }
  }

  async add(loop: Loop1): Promise<void> {
    // No await lies between this check and setting addingLoop, so two quick presses can't both get
    // through. The second one is dropped, not queued.
    if (this.addingLoop.value) return
    const { store, trackingService, addLoop } = this.needs
    this.addingLoop.next(loop)
    try {
      await addLoopToSong(loop, { ...this.needs, preview: this.preview })
      trackingService.logEvent('Add track', { action: 'Loop', label: loop.name })
      // Not awaited, so that a slow answer doesn't keep addingLoop set. It catches its own
      // failures.
      void this.refreshRecommendations()
    } catch (error) {
      this.tellOfFailure(error, `Failed to add loop ${loop.name}`)
    }
    // Also reached after a failure. followLane ignores changes while a loop is being added, so the
    // lane that addLoopToSong removed has to be shown again here. Only then does the animation go
    // back to its start, and addingLoop is released last, so that no other add begins in between.
    if (this.isOpen) await store.perform(showPreviewLane, 'local')
    addLoop.reset(0)
    this.addingLoop.next(undefined)
  }

  private get state() {
    return this.needs.store.rootStateStream.value
  }

  private followSearch(): Subscription {
    // The search is paired with the tags and compared by content, as the pair is built anew for
    // each state. Otherwise other changes of LoopBrowserState, such as previewingLoop, would
    // search again.
    const { store, loopSearchService, favouriteLoopsService } = this.needs
    const searches = store.stateStream(LoopBrowserState).pipe(
      map(({ searchQuery, selectedTagNames }) => [searchQuery, selectedTagNames] as const),
      distinctUntilChanged((a, b) => equals(a, b)),
    )
    const subscription = searches.subscribe(() => void this.refreshRecommendations())
    // favouriteIds isn't read below; it is there so that a changed favourite runs the search
    // again. Results stay undefined until there are loops to search, which tells waiting from
    // finding nothing.
    subscription.add(
      combineLatest([searches, loopSearchService.loops, favouriteLoopsService.favouriteIds])
        .pipe(
          map(([search, loops]) => (loops.length > 0 ? loopSearchService.search(...search) : undefined)),
          distinctUntilChanged((a, b) => equals(a, b)),
        )
        .subscribe(this.results),
    )
    return subscription
  }

  /** The lane is there as long as the browser is open, also after an undo; a loop that is added takes its place. */
  private followLane(): Subscription {
    const { store } = this.needs
    return store.rootStateStream
      .pipe(
        map((root) => {
          // Part of what is compared, so that an undo that takes the lane away shows it again.
          // When the lane appears this value changes once more, so showPreviewLane must bear being
          // performed while the lane is there.
          const hasLane = root.get(ProjectState).project.tracks.has(previewTrackId)
          return [
            hasLane,
            root.get(LoopBrowserState).previewingLoop,
            root.get(AudioState).cycleState,
          ] as const
        }),
        distinctUntilChanged((a, b) => equals(a, b)),
      )
      .subscribe(() => {
        // Changes skipped here aren't made up for later; add() shows the lane itself when it is
        // done.
        if (!this.addingLoop.value) void store.perform(showPreviewLane, 'local')
      })
  }

  /** Whoever searches knows what they want. */
  private async refreshRecommendations(): Promise<void> {
    // Counted before the search text is looked at, so that typing outdates a pending answer too:
    // refresh 1 waits, the user types, refresh 2 empties the list, and the answer to 1 is dropped
    // because 1 is not 2.
    const refresh = ++this.refreshes
    if (this.state.get(LoopBrowserState).searchQuery !== '') return this.recommendations.next([])
    try {
      const loops = await this.needs.loopRecommendationService.getLoopRecommendations()
      if (refresh === this.refreshes) this.recommendations.next(loops)
    } catch (error) {
      this.tellOfFailure(error, 'Failed to recommend loops')
    }
  }

  /**
   * The error itself goes to the reporting service along with the report; the user sees just the
   * short description.
   */
  private tellOfFailure(error: unknown, report: string): void {
    this.needs.errorReportingService.reportException(error, report)
    void this.needs.snackBarService.showSnackBar(ErrorClass.fromError(error).userFacingShortDescription)
  }
}
