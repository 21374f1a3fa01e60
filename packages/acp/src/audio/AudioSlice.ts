/*
 * Ties the sound engine to the store. The constructor hands one shared `api`, or single event
 * streams of it, to the services and controllers, while the sub-states, interpreters and the
 * unfreezing invariant define what the store keeps and how it changes. The order matters at both
 * ends of its life: `init` starts the engine before anything reads from it, and `dispose` stops
 * the parameter service before the engine and the engine before the rest.
 */
import { Slice } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import type { StorageApi } from '../storage/StorageApi.ts'
import { DeviceEnumerationService } from './devices/DeviceEnumerationService.ts'
import { TrackFreezeState, trackFreezeInterpreter } from './freezing/TrackFreezeState.ts'
import { UnfreezeInvariant } from './freezing/UnfreezeInvariant.ts'
import { AudioPreviewController, type SaveAudioBlob } from './mixdown/AudioPreviewController.ts'
import { NotePlaybackController } from './notes/NotePlaybackController.ts'
import type { NoteSource } from './notes/NoteSource.ts'
import { AudioPluginService } from './plugins/AudioPluginService.ts'
import { ParameterBackpressureService } from './plugins/ParameterBackpressureService.ts'
import { PluginScanState, pluginScanInterpreter } from './plugins/PluginScanState.ts'
import { RecorderService } from './recording/RecorderService.ts'
import { RecordingController } from './recording/RecordingController.ts'
import { TrackRoutingState, trackRoutingInterpreter } from './routing/TrackRoutingState.ts'
import { AudioState } from './state/AudioState.ts'
import { audioInterpreter, UpdateCapabilities } from './state/audioCommands.ts'
import type { KorvaneAudioApi } from './state/KorvaneAudioApi.ts'
import { AudioController } from './transport/AudioController.ts'

interface Options {
  readonly api: KorvaneAudioApi
  /** The device's preferences. */
  readonly storage: StorageApi<string>
  readonly saveAudioBlob: SaveAudioBlob
  readonly noteSources?: readonly NoteSource[]
}

/** What the store holds of the sound engine, and the ways to it. None of its commands is journaled. */
export class AudioSlice extends Slice {
  /**
   * Public because the platform passes its `touches` on to the sampler slice.
   */
  readonly playback: NotePlaybackController
  private readonly api: KorvaneAudioApi
  /**
   * Kept in a field besides its place in `services`, since `dispose` has to end it before the
   * engine.
   */
  private readonly backpressure: ParameterBackpressureService
  override readonly subStates = [
    new AudioState(),
    PluginScanState.empty,
    TrackFreezeState.empty,
    TrackRoutingState.empty,
  ]
  override readonly interpreters = [
    audioInterpreter,
    pluginScanInterpreter,
    trackFreezeInterpreter,
    trackRoutingInterpreter,
  ]
  override readonly invariants = [new UnfreezeInvariant()]
  override readonly services
  override readonly controllers

  constructor({ api, storage, saveAudioBlob, noteSources = [] }: Options) {
    super()
    this.api = api
    this.backpressure = new ParameterBackpressureService(api.pluginEffectEventStream)
    const devices = new DeviceEnumerationService(api)
    const recordings = new RecordingController(api.recordingEventStream)
    this.playback = new NotePlaybackController(api)
    // Made after `recordings` and `playback`, because it takes the events of the one and the other
    // itself.
    const recorder = new RecorderService(recordings.recordingEvents, noteSources, this.playback)
    const plugins = new AudioPluginService(api.pluginScanEventStream, storage)
    this.services = [recorder, devices, plugins, this.backpressure]
    // `recorder` and `devices` are the very instances listed as services. A second
    // `DeviceEnumerationService` made here would have no store, and its `enumerateInputDevices`
    // would fail.
    this.controllers = [
      recordings,
      new AudioPreviewController(api, saveAudioBlob),
      new AudioController(api, recorder, devices),
      this.playback,
    ]
  }

  override async init(store: BaseStore): Promise<void> {
    await this.api.init(store)
    // The engine is asked once its own `init` is done, and the answer is in the audio state before
    // the base class goes on with `init`.
    await store.perform(new UpdateCapabilities(this.api.getCapabilities()))
    await super.init(store)
  }

  override async dispose(): Promise<void> {
    // The engine's last words must not become edits.
    await this.backpressure.dispose()
    await this.api.dispose()
    await super.dispose()
  }
}
