/*
 * Plays a single audio blob by wrapping it in a project with one track and one region, loaded into
 * a separate runtime. Construction already starts the work, and `started` holds its outcome:
 * `play` waits for it before handing out the states, and `stop` before it takes everything down.
 * States come from the runtime's transport and are passed on through `states`.
 */
import type { AudioBlobPreviewData } from '@quavella/acp/audio/state/KorvaneAudioApi'
import { TransportState } from '@quavella/acp/audio/state/TransportState'
import type { LatestValueStream } from '@quavella/freedux/StateStream'
import { type FlatProject, plainChannel } from '@quavella/korvane_flat/FlatProject'
import type { ITempo } from '@quavella/qtime/ITempo'
import { ignored } from '@quavella/qutils/promises'
import { BehaviorSubject } from 'rxjs'
import type { EngineHost } from '../EngineHost.ts'
import { type EngineInvoker, projectRuntime } from '../EngineInvoker.ts'
import type { AudioLibrary } from '../feed/AudioLibrary.ts'
import { RuntimeTransport } from './RuntimeTransport.ts'

/** Longer than anybody listens. */
const endlessBeats = 2 ** 53

interface Options {
  /**
   * `stop` disposes of this runtime, so the number must belong to this preview alone.
   */
  readonly runtime: number
  /** Of the open project. */
  readonly tempo: ITempo
  readonly engine: EngineInvoker
  readonly audio: AudioLibrary
  readonly host: EngineHost
}

/** Plays one audio blob in a runtime of its own. */
export class PreviewPlayer {
  private readonly preview: AudioBlobPreviewData
  private readonly runtime: number
  private readonly engine: EngineInvoker
  private readonly audio: AudioLibrary
  private readonly transport: RuntimeTransport
  /**
   * Has a value before the first report, which the transport's plain subject can't offer: the
   * preview counts as playing but still buffering.
   */
  private readonly states = new BehaviorSubject(new TransportState({ playing: true, buffering: true }))
  private readonly started: Promise<void>

  constructor(preview: AudioBlobPreviewData, { runtime, tempo, engine, audio, host }: Options) {
    this.preview = preview
    this.runtime = runtime
    this.engine = engine
    this.audio = audio
    this.transport = new RuntimeTransport(runtime, engine, host)
    // Subscribed before `start` runs, since the transport's subject doesn't repeat a state to
    // latecomers.
    this.transport.states.subscribe((state) => this.states.next(state))
    this.started = this.start(tempo)
  }

  /** The states of the preview's transport, once it plays. */
  async play(): Promise<LatestValueStream<TransportState>> {
    await this.started
    return this.states
  }

  async stop(): Promise<void> {
    // Taking down while `start` is still busy could let it create the runtime after the disposal.
    // A failed start is ignored, as the blob must still be given back, and disposing of an unknown
    // runtime is no error.
    await ignored(this.started)
    this.states.complete()
    this.transport.dispose()
    this.audio.exchange(this.preview.blob, undefined)
    await this.engine.invoke({ type: 'RuntimeDispose', runtime: this.runtime })
  }

  private async start(tempo: ITempo): Promise<void> {
    const { engine, runtime, transport, audio } = this
    const { blob, loop, duration, followTransport } = this.preview
    // Comes before `makeProject`, which asks the library for the blob's number.
    audio.exchange(undefined, blob)
    audio.hurry(blob)
    await engine.invoke({
      type: 'RuntimeCreate',
      runtime,
      follows: followTransport ? projectRuntime : undefined,
    })
    await engine.invoke({ type: 'ProjectLoad', runtime, project: this.makeProject(tempo) })
    // A region is silent while its audio is missing, so playing earlier could lose the beginning.
    await audio.arrivalOf(blob)
    // At 120 beats per minute a blob of 3 seconds cycles over beats 0 to 6. If the preview follows
    // the open project this cycle has no effect, and the region's endless length repeats the blob
    // instead.
    if (loop) await transport.setCycle(true, 0, duration * tempo.beatsPerSecond)
    await transport.play()
  }

  private makeProject({ bpm, beatsPerSecond, startBeat }: ITempo): FlatProject {
    const { blob, loop, duration, followTransport, startBeat: regionStart } = this.preview
    const region = {
      id: 1,
      audio: this.audio.numberOf(blob),
      dataStart: 0,
      dataEnd: duration,
      startBeat: regionStart,
      // Counted from the region's start: a project's pickup makes no preview shorter.
      length: loop ? endlessBeats : duration * beatsPerSecond,
      fadeInBeats: 0,
      fadeOutBeats: 0,
      muted: false,
    }
    const track = {
      id: 1,
      channel: plainChannel,
      audioRegions: [region],
      noteRegions: [],
      automations: [],
    }
    // Following, seconds and beats must match as they do in the open project. Alone, the preview
    // begins at beat 0.
    return {
      bpm,
      startBeat: followTransport ? startBeat : 0,
      tracks: [track],
      buses: [],
      master: plainChannel,
    }
  }
}
