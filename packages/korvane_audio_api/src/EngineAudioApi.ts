/*
 * Turns the calls of the app into commands for the sound engine and writes what the engine reports
 * back into the store. The open project flows from the store through the freezes and local
 * overrides to the feed, which sends it to the engine; transport reports flow the other way, and
 * recorded audio leaves by an event stream. Project, metronome and previews run as separate
 * runtimes of one engine and share one audio library. init has to finish before other calls are
 * made, because it sets the store and the device service they use. dispose ends everything in the
 * reverse sense, beginning with the transport.
 */
import { TrackFreezeState } from '@quavella/acp/audio/freezing/TrackFreezeState'
import {
  type FindKeysInReach,
  type KeysInReach,
  noKeysInReach,
  watchKeysInReach,
} from '@quavella/acp/audio/notes/KeysInReach'
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import type { AudioStreamEvent } from '@quavella/acp/audio/state/AudioStreamEvent'
import {
  GetTransportState,
  SetCycleState,
  SetMetronomeState,
  showPaused,
  showPlaying,
  showPosition,
  UpdateTransportState,
} from '@quavella/acp/audio/state/audioCommands'
import { Capabilities } from '@quavella/acp/audio/state/Capabilities'
import { CycleState } from '@quavella/acp/audio/state/CycleState'
import type { DeviceDescription } from '@quavella/acp/audio/state/DeviceDescription'
import type {
  AudioBlobPreviewData,
  KorvaneAudioApi,
  StopType,
} from '@quavella/acp/audio/state/KorvaneAudioApi'
import type {
  LiveAudioBindingsInfo,
  LiveAudioBindingsState,
} from '@quavella/acp/audio/state/LiveAudioBindingsState'
import type { MetronomeState } from '@quavella/acp/audio/state/MetronomeState'
import type { ProjectMixdownEvent } from '@quavella/acp/audio/state/ProjectMixdownEvent'
import type { ProjectMixdownOptions } from '@quavella/acp/audio/state/ProjectMixdownOptions'
import type { TrackRouting } from '@quavella/acp/audio/state/TrackRouting'
import type { TransportState } from '@quavella/acp/audio/state/TransportState'
import { constrainSeekPosition } from '@quavella/acp/audio/transport/constrainSeekPosition'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { Tracker } from '@quavella/acp/resources/TrackingHelper'
import { canPlay } from '@quavella/acp/sampler/canPlay'
import { type AtHand, filesAtHand, samplesOf } from '@quavella/acp/sampler/neededFiles'
import { UserState } from '@quavella/acp/user/UserState'
import type { RootState } from '@quavella/freedux/RootState'
import type { LatestValueStream } from '@quavella/freedux/StateStream'
import type { BaseStore } from '@quavella/freedux/Store'
import { Logger } from '@quavella/qlogger/Logger'
import type { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { type AudioBlob, BufferAudioBlob, FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { Project } from '@quavella/qproject/project/Project'
import { equals } from '@quavella/qutils/equals'
import { ignored } from '@quavella/qutils/promises'
import {
  distinctUntilChanged,
  firstValueFrom,
  map,
  NEVER,
  type Observable,
  Subject,
  type Subscription,
} from 'rxjs'
import { KorvaneDeviceService } from './devices/KorvaneDeviceService.ts'
import type { EngineHost } from './EngineHost.ts'
import { EngineInvoker, type EngineNotice, projectRuntime } from './EngineInvoker.ts'
import { AudioLibrary } from './feed/AudioLibrary.ts'
import { applyLocalOverride, FrozenPlaybackProjector } from './feed/FrozenPlaybackProjector.ts'
import { ProjectAudioStreamAdapter } from './feed/ProjectAudioStreamAdapter.ts'
import { SoundKeeper } from './feed/SoundKeeper.ts'
import { renderProjectMixdown } from './mixdown/renderProjectMixdown.ts'
import { KorvaneMetronomeService } from './transport/KorvaneMetronomeService.ts'
import { PreviewPlayer } from './transport/PreviewPlayer.ts'
import { RuntimeTransport } from './transport/RuntimeTransport.ts'

const logger = new Logger('KorvaneAudioApi')

/** Those above it are for previews. */
const metronomeRuntime = projectRuntime + 1

/**
 * The numbers by which the engine's stop command knows the two ways a note can end. The record
 * type makes a new stop type without a number fail to compile.
 */
const stopTypes: Record<StopType, number> = { RELEASE: 0, ZIPPED: 1 }

/**
 * Both may be left out: then no keys count as in reach, and the device service gets no tracker.
 */
interface Options {
  readonly findKeysInReach?: FindKeysInReach
  readonly tracker?: Tracker
}

/** The client of our own sound engine, wherever that runs. */
export class EngineAudioApi implements KorvaneAudioApi {
  /**
   * Fed by passRecording, with track ids in the form the app uses. Being a plain subject it
   * repeats nothing to late subscribers. It completes when the engine's events do, after playing
   * has been stopped.
   */
  readonly recordingEventStream = new Subject<AudioStreamEvent>()
  /** The engine loads no plug-ins. */
  readonly pluginScanEventStream = NEVER
  /**
   * Neither emits nor completes, so whoever awaits a first value here waits forever.
   */
  readonly pluginEffectEventStream = NEVER
  private readonly host: EngineHost
  private readonly findKeysInReach: FindKeysInReach
  private readonly tracker: Tracker | undefined
  private readonly engine: EngineInvoker
  private readonly audio: AudioLibrary
  private readonly feed: ProjectAudioStreamAdapter
  /**
   * The callback reads store and audio when it is called, not when the field is set up: at that
   * time neither exists yet. Hence no project may be adapted before init has set the store.
   */
  private readonly sounds = new SoundKeeper((track) =>
    canPlay(this.store.rootStateStream.value, track, (sample) => this.audio.prepare(sample)),
  )
  private readonly transport: RuntimeTransport
  private readonly metronome: KorvaneMetronomeService
  /**
   * By the id the caller chose. An entry is made before its player starts and is removed by
   * previewStop alone, which a failed start also goes through.
   */
  private readonly previews = new Map<string, PreviewPlayer>()
  private readonly subscriptions: Subscription[] = []
  /**
   * The project last followed, before the sound keeper has adapted it. Its id tells an edit of the
   * same song from a change to another one.
   */
  private project = Project.empty
  /**
   * What the user can play or has just played, used to decide which samples are read first.
   * startNote adds the touched key; reachFor starts afresh and forgets it.
   */
  private hands: AtHand = {}
  /**
   * Set by init, as is the device service; before that both are undefined, whatever their types
   * say.
   */
  private store!: BaseStore
  private devices!: KorvaneDeviceService
  /**
   * Counted up before each use, so the first preview gets the number after the metronome's.
   * Numbers are not reused, so a preview never shares a runtime with an earlier one that is still
   * being stopped.
   */
  private lastRuntime = metronomeRuntime

  constructor(host: EngineHost, { findKeysInReach = noKeysInReach, tracker }: Options = {}) {
    this.host = host
    this.findKeysInReach = findKeysInReach
    this.tracker = tracker
    this.engine = new EngineInvoker(host.live)
    this.audio = new AudioLibrary(host.live)
    this.feed = new ProjectAudioStreamAdapter(projectRuntime, this.engine, this.audio)
    this.transport = new RuntimeTransport(projectRuntime, this.engine, host)
    this.metronome = new KorvaneMetronomeService(metronomeRuntime, this.engine, this.audio)
  }

  async init(store: BaseStore): Promise<void> {
    const { host, engine, audio, feed, transport } = this
    this.store = store
    // Awaited before anything is subscribed, since the feed and the transport address this
    // runtime. If the engine refuses it, init fails and nothing has been subscribed.
    await engine.invoke({ type: 'RuntimeCreate', runtime: projectRuntime })
    this.devices = new KorvaneDeviceService({
      host,
      engine,
      store,
      tracker: this.tracker,
      // The feed's numbering is the one that notes, keys and recording events use too, so a
      // routing reaches the same track as they do.
      trackNumber: (trackId) => feed.ids.numberOf(trackId),
    })
    // Lets a change through only when the devices open or close or the input becomes another one.
    // A new latency or another output does not stop the song.
    const devices = store.stateStream(AudioState).pipe(
      map(({ liveAudioBindingsState }) => liveAudioBindingsState),
      distinctUntilChanged(takesTheSame),
    )
    // The comparison stands before the projection, so changes of other state, such as a moving
    // position, neither project the song anew nor send it to the engine.
    this.subscriptions.push(
      store.rootStateStream
        .pipe(distinctUntilChanged(playsTheSame), map(playedProject))
        .subscribe((project) => this.follow(project)),
      watchKeysInReach(store, this.findKeysInReach).subscribe((keys) => this.reachFor(keys)),
      audio.arrivals.subscribe(() => {
        // A project sent while sounds were missing is sent again when audio arrives, so that it
        // can then use them.
        if (this.sounds.isWaiting) this.follow(this.project)
      }),
      transport.states.subscribe((state) => void store.perform(new UpdateTransportState(state))),
      engine.events.subscribe({
        next: (event) => this.passRecording(event),
        // An engine that breaks down reports neither that it stands nor the end of a take.
        complete: () => void this.stopPlaying().then(() => this.recordingEventStream.complete()),
      }),
      devices.subscribe(({ active }) => {
        // A take never goes on with another input.
        if (!active || this.audioState.recordingState.status === 'recording') void this.stopPlaying()
      }),
    )
    this.metronome.init(store)
  }

  async dispose(): Promise<void> {
    // Otherwise a take that runs would never be completed.
    await this.stopPlaying()
    // The stop above ran while the subscriptions still listened. They go before the engine is
    // closed, so that its last events don't reach a transport that is disposed. The host goes
    // last, as the parts above are built on it.
    this.metronome.dispose()
    for (const subscription of this.subscriptions) subscription.unsubscribe()
    this.devices.dispose()
    this.transport.dispose()
    this.audio.dispose()
    this.engine.dispose()
    await this.host.dispose()
  }

  /**
   * A fixed list: neither the devices nor the store change it.
   */
  getCapabilities(): Capabilities {
    return new Capabilities({
      features: ['outputAudioDeviceSelection', 'lowLatencyMonitoring', 'autofreeze', 'masterPreGain'],
    })
  }

  /**
   * The store shows playing and buffering at once; the report of the first sound clears the
   * buffering later. If that were shown for a song that plays already, it would stay, as no such
   * report would follow.
   */
  async play(): Promise<void> {
    // Said before the first await, so that the transport knows what is to come while reports of
    // earlier commands, such as a seek, are still under way.
    this.transport.expect(true)
    // What plays already starts no sound that could be reported.
    if (!this.audioState.transportState.playing) await this.store.perform(showPlaying)
    await this.transport.play()
  }

  /**
   * The store is told before the engine. When the engine has broken down this call fails, but the
   * store shows the pause nevertheless, and stopPlaying relies on that.
   */
  async pause(): Promise<void> {
    this.transport.expect(false)
    await this.store.perform(showPaused)
    await this.transport.pause()
  }

  /**
   * Does nothing, without an error, while no devices are open or when the target is refused. With
   * a cycle from 2 to 2.5 seconds, a seek to 3 that is to be ignored outside the cycle leaves the
   * position alone. Tempo and cycle come from one snapshot of the store, so they belong together.
   */
  async setTimelinePosition(seconds: number, ignoreIfOutsideCycle: boolean): Promise<void> {
    const root = this.store.rootStateStream.value
    const audio = root.get(AudioState)
    if (!audio.liveAudioBindingsState.active) return
    const { tempo } = root.get(ProjectState).project
    const target = constrainSeekPosition(audio, tempo, seconds, ignoreIfOutsideCycle)
    if (target === undefined) return
    // The engine goes first, so a seek that fails is never shown as the position.
    await this.transport.seek(target)
    await this.store.perform(showPosition(target))
  }

  /**
   * The range is in beats. The store gets the cycle once the engine has taken it, so a refused one
   * isn't shown.
   */
  async setCycleState(cycle: CycleState): Promise<void> {
    const { start, end } = cycle.rangeBeats
    await this.transport.setCycle(cycle.enabled, start, end)
    await this.store.perform(new SetCycleState(cycle))
  }

  /**
   * Sends no command itself: the metronome service was given the same store in init.
   */
  async setMetronomeState(metronome: MetronomeState): Promise<void> {
    await this.store.perform(new SetMetronomeState(metronome))
  }

  /**
   * Resolves when the transport has reported, not when the command is accepted, so it stays
   * pending until the engine has rendered something. Closed devices are opened first.
   */
  async startRecording(seconds: number): Promise<void> {
    if (!this.audioState.liveAudioBindingsState.active) await this.resume()
    // Subscribed before the command is sent, so that a quick report isn't missed. If the reports
    // end without one, as when the engine breaks down, this rejects instead of waiting.
    const reported = firstValueFrom(this.transport.states)
    await Promise.all([reported, this.transport.record(seconds)])
    // The report was handed to the store before; this waits its turn behind it.
    await this.store.perform(new GetTransportState())
  }

  /**
   * The number in note names this one sound and is what stopNote has to give again; pitch is the
   * key. The samples of the key are hurried before the command is sent, so that loading them
   * doesn't wait for the engine's answer.
   */
  async startNote(channel: TrackChannelId, note: number, pitch: number, velocity: number): Promise<void> {
    const { trackId } = channel
    const track = this.feed.ids.numberOf(trackId)
    this.hands = { ...this.hands, touch: { trackId, midiPitch: pitch, velocity } }
    this.hurryKeys()
    await this.engine.invoke({ type: 'UserStartNote', runtime: projectRuntime, track, note, pitch, velocity })
  }

  /**
   * Channel and note have to be those given to startNote.
   */
  async stopNote(channel: TrackChannelId, note: number, stop: StopType): Promise<void> {
    const track = this.feed.ids.numberOf(channel.trackId)
    const stopType = stopTypes[stop]
    await this.engine.invoke({ type: 'UserStopNote', runtime: projectRuntime, track, note, stopType })
  }

  get deviceChangeStream(): Observable<void> {
    return this.host.deviceChanges
  }

  enumerateDevices(): Promise<readonly DeviceDescription[]> {
    return this.host.enumerateDevices()
  }

  /**
   * Without bindings the choice of devices is left to the device service.
   */
  resume(bindings?: LiveAudioBindingsInfo): Promise<void> {
    return this.devices.resume(bindings)
  }

  suspend(): Promise<void> {
    return this.devices.suspend()
  }

  /**
   * Rejects when the input can't be opened; an output that was open before goes on.
   */
  setTrackRouting(channel: TrackChannelId, routing: TrackRouting): Promise<void> {
    return this.devices.setTrackRouting(channel, routing)
  }

  removeTrackRouting(channel: TrackChannelId): Promise<void> {
    return this.devices.removeTrackRouting(channel)
  }

  /**
   * Between the check of the id and its entry in the map nothing is awaited, so of two calls at
   * once the second is refused. The tempo is read once, at the start.
   */
  async previewStart(preview: AudioBlobPreviewData): Promise<LatestValueStream<TransportState>> {
    const { id } = preview
    if (this.previews.has(id)) throw new Error('Preview is already playing')
    const { engine, audio, host } = this
    const { tempo } = this.store.get(ProjectState).project
    const player = new PreviewPlayer(preview, { runtime: ++this.lastRuntime, tempo, engine, audio, host })
    this.previews.set(id, player)
    try {
      return await player.play()
    } catch (error) {
      // While the start was pending the caller may have stopped this preview and begun another
      // under the same id. That one must not be stopped for the failure of this one.
      if (this.previews.get(id) === player) await this.previewStop(id)
      throw error
    }
  }

  /**
   * The entry is removed before the player has stopped, so the id is free at once and a second
   * stop is refused.
   */
  async previewStop(id: string): Promise<void> {
    const player = this.previews.get(id)
    if (!player) throw new Error('Preview is not playing')
    this.previews.delete(id)
    await player.stop()
  }

  /**
   * At the tap point before the track inserts the project is rendered as given; at the others the
   * freezes are put in first, as they are for playback. The local override of a user is not
   * applied here.
   */
  renderProjectMixdown(options: ProjectMixdownOptions): Observable<ProjectMixdownEvent> {
    if (options.tapPoint === 'preTrackInserts') return renderProjectMixdown(options, this.host)
    const freezes = this.store.get(TrackFreezeState)
    const project = FrozenPlaybackProjector.project(options.project, freezes)
    return renderProjectMixdown({ ...options, project }, this.host)
  }

  /**
   * Audio already in memory is returned as the same object, not a copy. A file is decoded in
   * blocks of 262,144 frames, about 5.5 seconds at 48 kHz, and joined, so the whole of it ends up
   * in memory. The blocks may be kept, since the host gives each a buffer of its own.
   */
  async inflateAudioBlob(blob: AudioBlob): Promise<BufferAudioBlob> {
    if (blob instanceof BufferAudioBlob) return blob
    if (!(blob instanceof FileAudioBlob)) throw new Error('The audio is not loaded')
    const { blocks, sampleRate } = await this.host.decodeAudio(blob.filePath, 2 ** 18)
    const pieces: BufferAudioBlob[] = []
    for await (const channels of blocks) pieces.push(new BufferAudioBlob(channels, sampleRate))
    return BufferAudioBlob.join(pieces)
  }

  private get audioState(): AudioState {
    return this.store.get(AudioState)
  }

  /**
   * Also called with undefined, when no keys are in reach any more; the engine is told that too.
   * Nobody waits for the command, and the key touched last is forgotten along with the old keys.
   */
  private reachFor(keys: KeysInReach | undefined): void {
    const track = keys && { track: this.feed.ids.numberOf(keys.trackId), velocity: keys.velocity }
    void ignored(this.engine.invoke({ type: 'UserSetKeys', runtime: projectRuntime, keys: track }))
    this.hands = { keys }
    this.hurryKeys()
  }

  /** Keys sound before the rest of the song is here, the last one that was pressed first of all. */
  private hurryKeys(): void {
    const { audio, hands, project } = this
    const track = hands.keys && project.getTrack(hands.keys.trackId)
    // Needs a track in reach that is part of the project, and audio that is still to come;
    // otherwise there is nothing to bring forward.
    if (!track || !audio.isWaiting) return
    // Reversed because audio hurried later is read before what was hurried earlier. With files a,
    // b and c in order of urgency, c is hurried first and a last, so a is read first.
    for (const files of filesAtHand(track, hands).toReversed())
      for (const blob of samplesOf(track, files)) audio.hurry(blob)
  }

  /**
   * Runs for a changed project and again when awaited audio arrives. An edit keeps the id and lets
   * the song play on; another id rewinds first. The rewind isn't awaited, but its first steps run
   * at once, so the stop is under way before the new project is sent.
   */
  private follow(project: Project): void {
    if (project.id !== this.project.id) {
      this.rewind().catch((error) => logger.error('The song does not begin at its start', error))
    }
    // Set before hurryKeys, which looks up the track in it.
    this.project = project
    this.feed
      .send(this.sounds.adapt(project))
      .catch((error) => logger.error('The engine refuses the project', error))
    this.hurryKeys()
  }

  /** Where one song stood, and what was repeated of it, means nothing to the next one. */
  private async rewind(): Promise<void> {
    await this.stopPlaying()
    await this.setCycleState(CycleState.empty)
    await this.transport.seek(0)
    await this.store.perform(showPosition(0))
  }

  /**
   * Callers rely on its finishing even when the engine is broken: the failed pause is ignored,
   * since the store shows the pause by then, and the recording stream can complete afterwards.
   */
  private async stopPlaying(): Promise<void> {
    // A start that has not been heard yet is not in the store.
    if (this.transport.playing || this.audioState.transportState.playing) await ignored(this.pause())
  }

  /**
   * Passes on what concerns a take and replaces the engine's track number by the id of the track.
   * Transport and output reports are not for this stream, and events of a number without an id are
   * dropped. A failing track is logged and not passed on.
   */
  private passRecording(event: EngineNotice): void {
    if (event.type === 'TransportReport' || event.type === 'OutputReport') return
    const id = this.feed.ids.textOf(event.track)
    if (id === undefined) return
    const { type } = event
    if (type === 'TrackFailure') logger.error(`Track ${id} is silent, since it fails`, event.error)
    else if (type === 'AudioStreamStartEvent') {
      this.recordingEventStream.next({ type, id, sampleRate: event.sampleRate })
    } else if (type === 'AudioStreamFrameEvent') {
      const { samplePosition, channels } = event
      this.recordingEventStream.next({ type, id, samplePosition, channels })
    } else this.recordingEventStream.next({ type, id })
  }
}

/**
 * The input is compared by value, so an equal description in a new object doesn't interrupt
 * playing.
 */
const takesTheSame = (a: LiveAudioBindingsState, b: LiveAudioBindingsState): boolean =>
  a.active === b.active && equals(a.current.inputDeviceUid, b.current.inputDeviceUid)

/**
 * Compares by identity, which takes for granted that a changed state is a new object; one altered
 * in place would never reach the engine.
 */
const playsTheSame = (a: RootState, b: RootState): boolean =>
  [ProjectState, TrackFreezeState, UserState].every((type) => a.get<object>(type) === b.get<object>(type))

/** The open project as this device plays it. */
function playedProject(root: RootState): Project {
  // The freezes come first and the user's local override is applied to the result. Without a user
  // the frozen project is played as it is.
  const { project } = root.get(ProjectState)
  const frozen = FrozenPlaybackProjector.project(project, root.get(TrackFreezeState))
  const { user } = root.get(UserState)
  return user ? applyLocalOverride(frozen, `${user.id}`) : frozen
}
