/*
 * Answers the calls of an audio engine by performing commands on the store, without making a
 * sound. `init` has to come first, as state is read and written through the store it hands over.
 * Starting, pausing, seeking and changing the cycle end in one private report, which writes the
 * transport state and sets the timer for the next jump of the cycle. A recording is remembered at
 * its start and sent as silence on pause. Previews and mixdowns do not touch the transport.
 */
import type { LatestValueStream } from '@quavella/freedux/StateStream'
import type { BaseStore } from '@quavella/freedux/Store'
import type { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { type AudioBlob, BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { BehaviorSubject, defer, from, type Observable, Subject, tap } from 'rxjs'
import { NoOutputDeviceException } from '../audio/devices/DeviceException.ts'
import { DeviceList } from '../audio/devices/DeviceList.ts'
import { finishMixdown } from '../audio/mixdown/finishMixdown.ts'
import { RemoveTrackRouting, SetTrackRouting, TrackRoutingState } from '../audio/routing/TrackRoutingState.ts'
import { AudioState } from '../audio/state/AudioState.ts'
import type { AudioStreamEvent } from '../audio/state/AudioStreamEvent.ts'
import {
  SetCycleState,
  SetMetronomeState,
  showPaused,
  showPlaying,
  showPosition,
  UpdateLiveAudioBindingsState,
  UpdateTransportState,
} from '../audio/state/audioCommands.ts'
import { Capabilities } from '../audio/state/Capabilities.ts'
import { ComposedPlayheadPositionState } from '../audio/state/ComposedPlayheadPositionState.ts'
import type { CycleState } from '../audio/state/CycleState.ts'
import { ChannelDescription, DeviceDescription, DeviceUid } from '../audio/state/DeviceDescription.ts'
import type { AudioBlobPreviewData, KorvaneAudioApi } from '../audio/state/KorvaneAudioApi.ts'
import type { LiveAudioBindingsInfo } from '../audio/state/LiveAudioBindingsState.ts'
import type { MetronomeState } from '../audio/state/MetronomeState.ts'
import type { PluginEffectEvent } from '../audio/state/PluginEffectEvent.ts'
import type { PluginScanEvent } from '../audio/state/PluginScanEvent.ts'
import type { ProjectMixdownEvent } from '../audio/state/ProjectMixdownEvent.ts'
import type { ProjectMixdownOptions } from '../audio/state/ProjectMixdownOptions.ts'
import type { TrackRouting } from '../audio/state/TrackRouting.ts'
import { TransportState } from '../audio/state/TransportState.ts'
import { constrainSeekPosition } from '../audio/transport/constrainSeekPosition.ts'
import { ProjectState } from '../project_management/ProjectState.ts'

const backend = 'Silence'
/**
 * The largest number of frames in one piece of a mixdown.
 */
const mixdownBlock = 16384

/**
 * What a device is the default for follows from its channels: with 0 inputs and 2 outputs it is
 * the default output alone. Several devices with outputs would all be marked so.
 */
const device = (id: string, name: string, inputs: number, outputs: number): DeviceDescription =>
  new DeviceDescription({
    uid: new DeviceUid({ backend, id }),
    name,
    inputChannels: Array.from({ length: inputs }, (_, index) => new ChannelDescription({ index })),
    outputChannels: Array.from({ length: outputs }, (_, index) => new ChannelDescription({ index })),
    hasSeparateInputsAndOutputs: true,
    isAssignedToDefaultInput: inputs > 0,
    isAssignedToDefaultOutput: outputs > 0,
    availableSampleRates: [48000],
    availableBufferSizes: [1024],
    defaultBufferSize: 1024,
  })

/**
 * An engine client that makes no sound: the transport runs by the clock and the timers of the system, takes
 * and mixdowns are silence. What only an engine could say is said through the streams.
 */
export class SilentAudioApi implements KorvaneAudioApi {
  readonly recordingEventStream = new Subject<AudioStreamEvent>()
  /**
   * Nothing in this class sends on this stream or the next two; that is left to whoever holds the
   * object.
   */
  readonly deviceChangeStream = new Subject<void>()
  readonly pluginScanEventStream = new Subject<PluginScanEvent>()
  readonly pluginEffectEventStream = new Subject<PluginEffectEvent>()
  /**
   * May be replaced at run time: `resume` and `enumerateDevices` read it at each call. Nobody is
   * told of the change unless `deviceChangeStream` is sent to as well.
   */
  devices: readonly DeviceDescription[] = [
    device('speaker', 'Speaker', 0, 2),
    device('microphone', 'Microphone', 1, 0),
  ]
  /**
   * By the id of the blob. An entry stays until `previewStop`, as no preview ends by itself.
   */
  private readonly previews = new Map<string, BehaviorSubject<TransportState>>()
  private store!: BaseStore
  /**
   * One jump is pending at most, since `report` clears the old timer before it sets another.
   */
  private wrapTimer: ReturnType<typeof setTimeout> | undefined
  /** Of the take that runs: its first second, and the tracks it records. */
  private take: { readonly start: number; readonly trackIds: readonly string[] } | undefined

  async init(store: BaseStore): Promise<void> {
    this.store = store
  }

  async dispose(): Promise<void> {
    // A timer left running would go on performing commands on the store.
    clearTimeout(this.wrapTimer)
  }

  getCapabilities(): Capabilities {
    return new Capabilities({
      features: ['outputAudioDeviceSelection', 'lowLatencyMonitoring', 'autofreeze', 'masterPreGain'],
    })
  }

  async play(): Promise<void> {
    await this.store.perform(showPlaying)
    await this.report(this.playhead.getCurrentPosition(), true)
  }

  async pause(): Promise<void> {
    await this.store.perform(showPaused)
    // Read after `showPaused` has been performed. The report and the end of the take use the same
    // value, so the recorded length agrees with the position shown.
    const { lastKnownPosition } = this.audio.transportState
    await this.report(lastKnownPosition, false)
    this.endTake(lastKnownPosition)
  }

  async setTimelinePosition(seconds: number, ignoreIfOutsideCycle: boolean): Promise<void> {
    const { audio } = this
    // Without active bindings a seek does nothing.
    if (!audio.liveAudioBindingsState.active) return
    const target = constrainSeekPosition(audio, this.playhead.tempo, seconds, ignoreIfOutsideCycle)
    if (target === undefined) return
    await this.store.perform(showPosition(target))
    // `audio` is still the state from before the seek, so the transport goes on playing or stays
    // paused as it was.
    await this.report(target, audio.transportState.playing)
  }

  async setCycleState(cycle: CycleState): Promise<void> {
    // Taken while the old cycle still holds. The report then replaces the timer that was set for
    // the old end.
    const position = this.playhead.getCurrentPosition()
    await this.store.perform(new SetCycleState(cycle))
    await this.report(position, this.audio.transportState.playing)
  }

  async setMetronomeState(metronome: MetronomeState): Promise<void> {
    await this.store.perform(new SetMetronomeState(metronome))
  }

  async startRecording(start: number): Promise<void> {
    const root = this.store.rootStateStream.value
    const { tracks } = root.get(ProjectState).project
    const armed = root.get(TrackRoutingState).getArmedTracks('record')
    // Armed tracks that hold no audio, or are no longer in the project, are left out. With none
    // left the transport still runs, but no recording events are sent.
    const trackIds = armed.filter((trackId) => tracks.get(trackId)?.isAudio)
    this.take = { start, trackIds }
    for (const id of trackIds) {
      this.recordingEventStream.next({ type: 'AudioStreamStartEvent', id, sampleRate: this.sampleRate })
    }
    await this.report(start, true)
  }

  async startNote(): Promise<void> {}

  async stopNote(): Promise<void> {}

  async enumerateDevices(): Promise<readonly DeviceDescription[]> {
    return this.devices
  }

  async resume(bindings?: LiveAudioBindingsInfo): Promise<void> {
    const { liveAudioBindingsState } = this.audio
    // Without an argument the bindings requested last apply again, for instance after `suspend`.
    const wanted = bindings ?? liveAudioBindingsState.requested
    const output = DeviceList.withVirtualDefaults(this.devices).suggestDefaultOutputDevice()?.uid
    // A device that is named goes before the suggested one, and is not looked up among `devices`.
    const outputDeviceUid = wanted.outputDeviceUid ?? output
    // Thrown before the command, so the bindings stay as they were.
    if (!outputDeviceUid) throw new NoOutputDeviceException()
    const requested = wanted.copy({ outputDeviceUid })
    // Whatever is requested is in effect at once: both fields get the same bindings.
    await this.store.perform(
      new UpdateLiveAudioBindingsState(
        liveAudioBindingsState.copy({ requested, current: requested, active: true }),
      ),
    )
  }

  async suspend(): Promise<void> {
    const { liveAudioBindingsState } = this.audio
    // Just the flag changes; the bindings are kept for a later `resume`.
    await this.store.perform(new UpdateLiveAudioBindingsState(liveAudioBindingsState.copy({ active: false })))
  }

  async setTrackRouting(channel: TrackChannelId, routing: TrackRouting): Promise<void> {
    const { outputDeviceUid } = this.audio.liveAudioBindingsState.current
    // Its result is not used, so it can object only by throwing, and then the routing is not set.
    this.store.get(TrackRoutingState).check(channel, routing, outputDeviceUid)
    await this.store.perform(new SetTrackRouting({ channelId: channel, routing }))
  }

  async removeTrackRouting(channel: TrackChannelId): Promise<void> {
    await this.store.perform(new RemoveTrackRouting(channel))
  }

  async previewStart({ id }: AudioBlobPreviewData): Promise<LatestValueStream<TransportState>> {
    if (this.previews.has(id)) throw new Error('Preview is already playing')
    const transport = new TransportState({ playing: true })
    const preview = new BehaviorSubject(transport)
    this.previews.set(id, preview)
    return preview
  }

  async previewStop(id: string): Promise<void> {
    const preview = this.previews.get(id)
    if (!preview) throw new Error('Preview is not playing')
    // Removed before it completes, so that a subscriber may start the same preview again on
    // completion.
    this.previews.delete(id)
    preview.complete()
  }

  renderProjectMixdown(options: ProjectMixdownOptions): Observable<ProjectMixdownEvent> {
    // `defer` makes a new generator for each subscription, since a generator can be run through
    // just once.
    const pieces = defer(() => from(renderSilence(options)))
    // Full progress is told on completion, not after an error.
    return finishMixdown(pieces, options).pipe(tap({ complete: () => options.onProgress?.(1) }))
  }

  async inflateAudioBlob(blob: AudioBlob): Promise<BufferAudioBlob> {
    if (blob instanceof BufferAudioBlob) return blob
    // The new buffer takes over length, channels and rate; the sound of the blob is not read.
    return BufferAudioBlob.create(blob.frames, blob.numberOfChannels, blob.sampleRate)
  }

  private get audio(): AudioState {
    return this.store.get(AudioState)
  }

  private get playhead(): ComposedPlayheadPositionState {
    return ComposedPlayheadPositionState.of(this.store.rootStateStream.value)
  }

  private get sampleRate(): number {
    return this.audio.liveAudioBindingsState.current.sampleRate
  }

  /** As the engine does at each start, pause, seek and jump of the cycle. */
  private async report(lastKnownPosition: number, playing: boolean): Promise<void> {
    await this.store.perform(new UpdateTransportState(new TransportState({ lastKnownPosition, playing })))
    // From here to the new timer nothing is awaited, so overlapping reports can't leave two timers
    // behind.
    clearTimeout(this.wrapTimer)
    const { cycle, cycleSeconds } = this.playhead
    const rest = cycleSeconds.end - lastKnownPosition
    // With a cycle from 2 to 6 seconds and a position of 5, the timer fires after 1000 ms, reports
    // 2 and is set again for 4 seconds. From the end of the cycle on there is no jump, and a cycle
    // without length does not repeat.
    if (playing && cycle.enabled && rest > 0) {
      this.wrapTimer = setTimeout(() => this.report(cycleSeconds.start, true), rest * 1000)
    }
  }

  private endTake(end: number): void {
    // A pause without a recording ends here. The take is cleared below, so that a second pause
    // sends nothing.
    if (!this.take) return
    const { start, trackIds } = this.take
    this.take = undefined
    const { sampleRate } = this
    // Both ends are rounded as positions, not the length, so that takes which adjoin in time also
    // adjoin in samples. From 1.5 to 2 seconds at 48000 the take starts at 72000 and has 24000
    // samples.
    const samplePosition = Math.round(start * sampleRate)
    // An end before the start gives an empty array; a negative length would throw. The tracks
    // share this one array, so receivers must not write to it.
    const channels = [new Float32Array(Math.max(0, Math.round(end * sampleRate) - samplePosition))]
    for (const id of trackIds) {
      // The samples go out before the stop event of the same track.
      this.recordingEventStream.next({ type: 'AudioStreamFrameEvent', id, samplePosition, channels })
      this.recordingEventStream.next({ type: 'AudioStreamStopEvent', id })
    }
  }
}

function* renderSilence(options: ProjectMixdownOptions): Generator<ProjectMixdownEvent> {
  const { sampleRate, channels, schedulingStartSeconds, schedulingEndSeconds } = options
  // A part of a frame counts as a whole one. An empty or reversed range yields no pieces.
  let frames = Math.ceil((schedulingEndSeconds - schedulingStartSeconds) * sampleRate)
  for (; frames > 0; frames -= mixdownBlock) {
    // One second at 48000 comes in pieces of 16384, 16384 and 15232 frames.
    const blob = BufferAudioBlob.create(Math.min(frames, mixdownBlock), channels, sampleRate)
    yield { blob, duration: 0 }
  }
}
