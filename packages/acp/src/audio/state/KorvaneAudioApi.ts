import type { LatestValueStream } from '@quavella/freedux/StateStream'
import type { BaseStore } from '@quavella/freedux/Store'
import type { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import type { AudioBlob, BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Observable } from 'rxjs'
import type { AudioStreamEvent } from './AudioStreamEvent.ts'
import type { Capabilities } from './Capabilities.ts'
import type { CycleState } from './CycleState.ts'
import type { DeviceDescription } from './DeviceDescription.ts'
import type { LiveAudioBindingsInfo } from './LiveAudioBindingsState.ts'
import type { MetronomeState } from './MetronomeState.ts'
import type { PluginEffectEvent } from './PluginEffectEvent.ts'
import type { PluginScanEvent } from './PluginScanEvent.ts'
import type { ProjectMixdownEvent } from './ProjectMixdownEvent.ts'
import type { ProjectMixdownOptions } from './ProjectMixdownOptions.ts'
import type { TrackRouting } from './TrackRouting.ts'
import type { TransportState } from './TransportState.ts'

/** How a sounding note ends: with the release of its envelope, or cut off at once. */
export type StopType = 'RELEASE' | 'ZIPPED'

/** A preview of one audio blob. Its id is free for the next preview once it has been stopped. */
export interface AudioBlobPreviewData {
  readonly id: string
  /** Plays in time with the project, instead of by itself. */
  readonly followTransport: boolean
  readonly startBeat: number
  readonly blob: AudioBlob
  /** Seconds of the blob to play. */
  readonly duration: number
  readonly loop: boolean
}

/**
 * The client of the sound engine. It plays the project that the store holds and writes what the engine
 * reports into `AudioState`; all its store commands are transient.
 */
export interface KorvaneAudioApi {
  /** Called before anything else of the audio state starts. */
  init(store: BaseStore): Promise<void>
  dispose(): Promise<void>
  getCapabilities(): Capabilities

  /** `buffering` is set until the engine reports that the sound runs. */
  play(): Promise<void>
  pause(): Promise<void>
  /**
   * In seconds; nothing happens while the live audio bindings are inactive. With the flag, a seek out of
   * the cycle that is playing is dropped.
   */
  setTimelinePosition(seconds: number, ignoreIfOutsideCycle: boolean): Promise<void>
  setCycleState(cycle: CycleState): Promise<void>
  setMetronomeState(metronome: MetronomeState): Promise<void>

  /**
   * Starts the transport at this second and records all audio tracks whose routing says so. Ready once the
   * store shows the transport playing; when it no longer does, the take is over.
   */
  startRecording(seconds: number): Promise<void>
  /** Completes when the engine breaks down, which ends all takes. */
  readonly recordingEventStream: Observable<AudioStreamEvent>

  /** At once through the track's instrument and effects, also while the transport is stopped. */
  startNote(channel: TrackChannelId, noteId: number, midiPitch: number, velocity: number): Promise<void>
  stopNote(channel: TrackChannelId, noteId: number, stopType: StopType): Promise<void>

  enumerateDevices(): Promise<readonly DeviceDescription[]>
  /** One event for each change of the devices. */
  readonly deviceChangeStream: Observable<void>
  /** Opens the devices: those last requested when none are given. Harmless when they are open. */
  resume(bindings?: LiveAudioBindingsInfo): Promise<void>
  suspend(): Promise<void>

  /**
   * For audio tracks. Opens the input device when the routing needs it; a refused routing leaves the stored
   * ones as they were.
   */
  setTrackRouting(channel: TrackChannelId, routing: TrackRouting): Promise<void>
  removeTrackRouting(channel: TrackChannelId): Promise<void>

  readonly pluginScanEventStream: Observable<PluginScanEvent>
  /** Only changes that began inside the engine: each one is written into the project. */
  readonly pluginEffectEventStream: Observable<PluginEffectEvent>

  /** Ready once the preview plays. An id that is playing is refused. */
  previewStart(preview: AudioBlobPreviewData): Promise<LatestValueStream<TransportState>>
  /** An id that is not playing is refused. */
  previewStop(id: string): Promise<void>

  /** Renders when it is subscribed to. */
  renderProjectMixdown(options: ProjectMixdownOptions): Observable<ProjectMixdownEvent>

  /** The audio with its samples in memory. */
  inflateAudioBlob(blob: AudioBlob): Promise<BufferAudioBlob>
}
