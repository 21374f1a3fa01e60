/*
 * Plays loops as previews, fitted to the song's tempo and key. toggle() notes whether the song is
 * playing and starts the loop through Previews, which gets its sound from prepare(); that also
 * puts the loop into the store as the one being previewed. connect() keeps both sides in step: a
 * change of the previewed item clears the loop in the store, and a song that starts to play stops
 * a preview that was begun without it.
 */
import type { AudioPreviewController } from '@quavella/acp/audio/mixdown/AudioPreviewController'
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import type { LoopsController } from '@quavella/acp/loops/LoopsController'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Project } from '@quavella/qproject/project/Project'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { distinctUntilChanged, map, skip } from 'rxjs'
import { adoptTempoAndKey } from '../../song/loops/adoptTempoAndKey.ts'
import { SetPreviewingLoop } from '../../song/loops/LoopBrowserState.ts'
import { resolveLoopCycleFill } from '../../song/loops/loop_cycle_fill.ts'
import { isOfSong } from '../../song/loops/previewTrack.ts'
import { type PreviewSound, Previews } from '../../song/previews/Previews.ts'

interface Needs {
  readonly store: BaseStore
  readonly audioPreviewController: Pick<AudioPreviewController, 'startPreview' | 'stopPreview'>
  readonly loopsController: Pick<LoopsController, 'getAudioLoopData' | 'prepareAudio'>
  readonly onFailure: (error: unknown, loop: Loop1) => void
}

/** Plays loops in the song's tempo and key, and together with the song while that plays. */
export class LoopPreview {
  private readonly needs: Needs
  private readonly previews: Previews<Loop1>
  /** The song played when the loop was asked for. */
  private followsTransport = false

  constructor(needs: Needs) {
    this.needs = needs
    this.previews = new Previews({
      ...needs,
      prepare: (loop, signal) => this.prepare(loop, signal),
      getReady: (loop, signal) => needs.loopsController.prepareAudio(loop, this.projectWith(loop), signal),
    })
  }

  get previewed() {
    return this.previews.previewed
  }

  /** Answers how to stop. */
  connect(): () => void {
    const { store } = this.needs
    // The item found on connecting is skipped, as it is no change. After that, each other item
    // clears the loop in the store, and prepare() sets the new one once its audio is there.
    const subscriptions = [
      // What is asked for next is not heard yet.
      this.previewed
        .pipe(
          map(({ item }) => item),
          distinctUntilChanged(),
          skip(1),
        )
        .subscribe(() => void store.perform(new SetPreviewingLoop(undefined))),
      store
        .stateStream(AudioState)
        .pipe(
          map(({ transportState }) => transportState.playing),
          distinctUntilChanged(),
        )
        .subscribe((playing) => {
          // A preview begun on its own would sound against the song. One begun while the song
          // played goes on, and a song that stops doesn't end it here either.
          if (playing && !this.followsTransport) void this.stop()
        }),
    ]
    return () => {
      void this.stop()
      void this.lookAt([])
      for (const subscription of subscriptions) subscription.unsubscribe()
    }
  }

  async toggle(loop: Loop1): Promise<void> {
    if (this.isPreviewing(loop)) return this.stop()
    // Noted before start(), because prepare() reads it.
    this.followsTransport = this.state.get(AudioState).transportState.playing
    await this.previews.start(loop)
  }

  isPreviewing(loop: Loop1): boolean {
    // Compared by id, so another object for the same loop counts as well. Without an item nothing
    // matches.
    return this.previewed.value.item?.id === loop.id
  }

  lookAt(loops: readonly Loop1[]): Promise<void> {
    return this.previews.lookAt(loops)
  }

  async stop(): Promise<void> {
    if (this.previewed.value.item) await this.previews.stop()
  }

  private get state() {
    return this.needs.store.rootStateStream.value
  }

  private projectWith(loop: Loop1): Project {
    const { project } = this.state.get(ProjectState)
    // The same filter and function as in addLoopToSong, so that a loop is heard in the tempo and
    // key in which it would be added.
    return adoptTempoAndKey(project, project.tracks.values.filter(isOfSong), loop)
  }

  private async prepare(loop: Loop1, signal: AbortSignal): Promise<PreviewSound | undefined> {
    const { store, loopsController } = this.needs
    // Copied before the first await, since another toggle() may change the field while the audio
    // loads.
    const { followsTransport } = this
    const adjusted = this.projectWith(loop)
    const audio = await loopsController.getAudioLoopData(loop, adjusted)
    // Comes before the loop goes into the store, so that one given up while loading is never
    // announced as previewed.
    if (!audio || signal.aborted) return undefined
    await store.perform(new SetPreviewingLoop(loop))
    const { startBeat } = resolveLoopCycleFill(this.state.get(AudioState).cycleState, 0, loop)
    // The duration is in seconds: 16 beats at 2 beats per second last 8. Without the song playing,
    // the cycle has no say and the start is beat 0.
    return {
      blob: audio.blob,
      loop: true,
      followTransport: followsTransport,
      duration: loop.lengthInBeats / adjusted.tempo.beatsPerSecond,
      startBeat: followsTransport ? startBeat : 0,
    }
  }
}
