/*
 * Plays the metronome as a small engine project with one sampler track, in a runtime apart from
 * the open project's. `init` puts the click sounds into the audio library and listens to the
 * metronome's settings and the tempo. Changes of these reach `follow`, which creates, reloads or
 * disposes of the runtime, and `running` tells it from one round to the next which kind exists.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import type { MetronomeState } from '@quavella/acp/audio/state/MetronomeState'
import { MetronomeStyles } from '@quavella/acp/audio/transport/MetronomeStyles'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'
import { type FlatProject, plainChannel } from '@quavella/korvane_flat/FlatProject'
import { Logger } from '@quavella/qlogger/Logger'
import type { ITempo } from '@quavella/qtime/ITempo'
import { equals } from '@quavella/qutils/equals'
import { latestAsyncListen } from '@quavella/qutils/streams'
import { combineLatest, distinctUntilChanged, map, type Subscription } from 'rxjs'
import { type EngineInvoker, projectRuntime } from '../EngineInvoker.ts'
import type { AudioLibrary } from '../feed/AudioLibrary.ts'
import { flattenNotes } from '../feed/flattenNotes.ts'
import { makeMetronomeSounds } from './metronomeSounds.ts'

const logger = new Logger('KorvaneMetronomeService')

/**
 * This name ties the key map together: the zone names the sample by it, and the instrument's
 * `samples` must use the sample's file path as its key.
 */
const soundFile = 'click'
/** All keys play the one recording, which has its own pitch at C3. */
const keyMap = JSON.stringify({
  samples: [
    {
      name: soundFile,
      engineData: { filePath: soundFile },
      root: 'C3',
      volume: '0',
      pan: '0.5',
      oneshot: 'true',
      detune: '1',
      offset: '0',
      fadeinduration: '0',
      fadeoutduration: '0',
      crossfade: '0',
      crossfadetype: 'linear',
      loop: '',
    },
  ],
  zones: [{ key: 'CM2-G8', velocity: '0-1', sample: soundFile }],
})

interface Settings {
  readonly metronome: MetronomeState
  readonly tempo: ITempo
}

/** Clicks as the audio state says: along with the open project, or by itself. */
export class KorvaneMetronomeService {
  private readonly runtime: number
  private readonly engine: EngineInvoker
  private readonly audio: AudioLibrary
  /**
   * Made once and kept, so that `makeProject` asks for the number of the very blobs that `init`
   * put into the library. The index is the metronome style.
   */
  private readonly sounds = makeMetronomeSounds()
  private subscription: Subscription | undefined
  /**
   * The kind of runtime that exists now, undefined without one. It is set after the engine has
   * accepted the creation.
   */
  private running: 'following' | 'free' | undefined

  constructor(runtime: number, engine: EngineInvoker, audio: AudioLibrary) {
    this.runtime = runtime
    this.engine = engine
    this.audio = audio
  }

  init(store: BaseStore): void {
    for (const sound of this.sounds) this.audio.exchange(undefined, sound)
    // Both streams also emit for changes elsewhere in their states, such as an edited region. The
    // comparison by value drops those, which would otherwise load the same clicks again.
    const settings = combineLatest({
      metronome: store.stateStream(AudioState).pipe(map(({ metronomeState }) => metronomeState)),
      tempo: store.stateStream(ProjectState).pipe(map(({ project }) => project.tempo)),
    }).pipe(distinctUntilChanged((a, b) => equals(a.metronome, b.metronome) && equals(a.tempo, b.tempo)))
    // The error is caught inside the callback, so a failed engine call ends this round with a
    // warning and not with a rejected promise.
    this.subscription = latestAsyncListen(settings, (_, current) =>
      this.follow(current).catch((error) => logger.warn('The metronome stays silent', error)),
    )
  }

  dispose(): void {
    this.subscription?.unsubscribe()
  }

  /**
   * `running` is read before the engine calls and written after them, so calls must not overlap:
   * two at once could both create the runtime.
   */
  private async follow({ metronome, tempo }: Settings): Promise<void> {
    const { runtime, engine } = this
    const { freeRunningBpm } = metronome
    // A free-running tempo wins even while the metronome is disabled. Without one the result is
    // "following" or false.
    const wanted = freeRunningBpm === undefined ? metronome.enabled && 'following' : 'free'
    // What a runtime follows is fixed at its creation, so a change of kind needs a new one.
    // Switching off ends here as well.
    if (this.running && this.running !== wanted) {
      this.running = undefined
      await engine.invoke({ type: 'RuntimeDispose', runtime })
    }
    if (!wanted) return
    const project = this.makeProject(metronome, tempo)
    // Kept from before `running` is set, because playing must be asked for in the round that
    // created the runtime. Later rounds load new clicks into it as it plays.
    const starts = !this.running
    if (starts) {
      const follows = wanted === 'following' ? projectRuntime : undefined
      await engine.invoke({ type: 'RuntimeCreate', runtime, follows })
      this.running = wanted
    }
    await engine.invoke({ type: 'ProjectLoad', runtime, project })
    // A runtime that follows another takes its position from there, and a cycle of its own would
    // count for nothing.
    if (wanted === 'free') {
      const endBeat = barLength(tempo)
      await engine.invoke({ type: 'TransportSetCycleMode', runtime, enabled: true, startBeat: 0, endBeat })
    }
    if (starts) await engine.invoke({ type: 'TransportPlay', runtime })
  }

  /** One track with the bar's clicks, repeated: from some bars before beat 0 on, for 20 minutes. */
  private makeProject(metronome: MetronomeState, tempo: ITempo): FlatProject {
    const { volume, preRollBars, style, freeRunningBpm } = metronome
    const notes = MetronomeStyles.generateStyle(style, tempo.timeSignature)
    const bar = barLength(tempo)
    const bpm = freeRunningBpm ?? tempo.bpm
    // The window is one bar and repeats over the length. With 2 pre-roll bars in 4/4 at 120 beats
    // per minute, the region starts at beat -8 and is 2400 beats long, so it ends at beat 2392.
    const region = {
      id: 1,
      startBeat: -preRollBars * bar,
      length: 20 * bpm,
      windowLength: bar,
      muted: false,
      notes: flattenNotes(notes),
    }
    const sound = this.sounds[style]
    const instrument = {
      engine: 'sampler1',
      controls: {},
      data: keyMap,
      samples: { [soundFile]: sound ? this.audio.numberOf(sound) : 0 },
    }
    const channel = { ...plainChannel, volume: volume + 3 }
    const track = { id: 1, channel, instrument, audioRegions: [], noteRegions: [region], automations: [] }
    // Following, second 0 must fall on the same beat as in the open project, pickup included.
    // Free, it is beat 0, where the cycle starts.
    const startBeat = freeRunningBpm === undefined ? tempo.startBeat : 0
    return { bpm, startBeat, tracks: [track], buses: [], master: plainChannel }
  }
}

/**
 * Beats are quarter notes here: 4/4 gives 4 and 6/8 gives 3.
 */
const barLength = ({ timeSignature: { beatsPerBar, beatUnit } }: ITempo): number =>
  (beatsPerBar * 4) / beatUnit
