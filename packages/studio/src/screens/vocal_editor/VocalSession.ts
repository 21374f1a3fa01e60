import type { RecordingController } from '@quavella/acp/audio/recording/RecordingController'
import type {
  RecordingCompletedEvent,
  RecordingEvent,
  RecordingFrameEvent,
} from '@quavella/acp/audio/recording/RecordingEvent'
import { TrackRoutingState } from '@quavella/acp/audio/routing/TrackRoutingState'
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import type { DeviceUid } from '@quavella/acp/audio/state/DeviceDescription'
import { LiveAudioBindingsState } from '@quavella/acp/audio/state/LiveAudioBindingsState'
import { TrackRouting, Wire } from '@quavella/acp/audio/state/TrackRouting'
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { AddAudioRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { StorageManagerFactory } from '@quavella/acp/storage/StorageManager'
import { type Command, empty } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { BufferAudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { plainAudioRegion } from '@quavella/qproject/regions/regionFields'
import type { ITempo } from '@quavella/qtime/ITempo'
import { equals } from '@quavella/qutils/equals'
import { pause } from '@quavella/qutils/pause'
import { pairwise } from 'rxjs'
import { t } from '../../i18n/strings.ts'
import { isUnusedTrack, takeBackLastEdit } from '../../song/edit/unusedTrack.ts'
import { PeakData } from '../../song/peaks/PeakData.ts'
import { RemovePeakData, SetPeakData } from '../../song/peaks/PeakDataState.ts'
import { bringHome } from '../../song/recording/bringHome.ts'
import type { TakeKeeper } from '../../song/recording/TakeKeeper.ts'
import type { TakeWriter } from '../../song/recording/TakeWriter.ts'
import { tellFailure } from '../../ui/error_reporting/tellFailure.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'
import { findVocalTuner, setVocalTunerStrength } from './vocal_tuner_commands.ts'

interface Parts {
  readonly store: BaseStore
  readonly audioController: AudioController
  readonly recordingController: RecordingController
  readonly snackBarService: Pick<SnackBarService, 'showSnackBar' | 'showSnackBarAndReportError'>
  readonly storageManagerFactory: StorageManagerFactory
  readonly takeKeeper: TakeKeeper
}

/** A take that is under way. */
interface RunningTake {
  readonly trackId: string
  readonly writer: TakeWriter
  readonly startPosition: number
  readonly startBeat: number
  readonly before: readonly string[] | undefined
  readonly completion: PromiseWithResolvers<void>
  peaks: PeakData
}

const previewRegionId = 'preview-recording-region-id'
const peakDataId = 'recording-peak-data-id'
const longestTake = 10_800
/** In milliseconds: who taps again so soon means it once. */
const nervousTap = 300
/** In milliseconds, for the end of a take to come from the engine. */
const takeEndTimeout = 5000
/** It only has a shape: its waveform grows under its id. */
const previewData = new AudioData({
  id: peakDataId,
  blob: new NonLoadedAudioBlob({
    duration: longestTake,
    frames: longestTake * 48_000,
    sampleRate: 48_000,
    numberOfChannels: 1,
    failedLoading: false,
  }),
})

/** The one that was opened last in each studio. */
const latestSessions = new WeakMap<BaseStore, VocalSession>()

/** Records the microphone onto a track, and shows the take as it grows. */
export class VocalSession {
  private readonly parts: Parts
  private trackId: string | undefined
  private armed: Promise<void> = Promise.resolve()
  private isOpen = false
  private pressedAt = Number.NEGATIVE_INFINITY
  /** Done when the take runs that somebody has asked for. */
  private starting: Promise<unknown> | undefined
  private running: RunningTake | undefined
  private sampleRate = 0
  /** As the take began: somebody may change it while it is sung. */
  private tempo: ITempo | undefined
  /** The devices of the take, as they were known last. Others take the place of a headset that is unplugged. */
  private devices = LiveAudioBindingsState.empty
  /** What the strength slider shows and sounds like while it is dragged. */
  private strength: { readonly tunerId: string; readonly value: number } | undefined

  constructor(parts: Parts) {
    this.parts = parts
  }

  /** Answers how to stop; a take that runs then ends, and is kept. */
  connect(): () => void {
    const { store, recordingController } = this.parts
    this.isOpen = true
    latestSessions.set(store, this)
    const events = recordingController.recordingEvents.subscribe((event) => this.follow(event))
    const projects = store.stateStream(ProjectState).subscribe(() => this.restorePreview())
    const devices = store
      .stateStream(AudioState)
      .pipe(pairwise())
      .subscribe(([before, now]) => {
        if (equals(now.liveAudioBindingsState.current, this.devices.current))
          this.devices = now.liveAudioBindingsState
        this.explainEnd(before, now)
      })
    return () =>
      void this.close(() => {
        events.unsubscribe()
        projects.unsubscribe()
        devices.unsubscribe()
      })
  }

  /** Leads the microphone to this track. A take that runs stays where it began. */
  arm(trackId: string): void {
    const { trackId: before, parts } = this
    this.trackId = trackId
    const route = async () => {
      if (before !== undefined) await this.disarm(before)
      await this.route(trackId)
    }
    this.armed = this.armed.then(async () => void (await tellFailure(parts.snackBarService, route)))
  }

  /** A finger on the button, at this millisecond of the page: a slow device hears of it later. */
  async press(time: number): Promise<void> {
    const isSecondTap = time - this.pressedAt < nervousTap
    this.pressedAt = time
    if (!isSecondTap) await this.toggleRecording()
  }

  async toggleRecording(): Promise<void> {
    if (this.audio.recordingState.status === 'recording') return this.parts.audioController.pause()
    // Somebody may press again while the microphone gets ready.
    this.starting ??= tellFailure(this.parts.snackBarService, () => this.startRecording()).finally(() => {
      this.starting = undefined
    })
    await this.starting
  }

  /** Heard while the finger moves; one step to undo when it leaves. */
  async setStrength(trackId: string, value: number, isFinal: boolean): Promise<void> {
    const { store } = this.parts
    const tuner = this.tunerOf(trackId)
    this.strength = tuner && !isFinal ? { tunerId: tuner.id, value } : undefined
    if (!tuner) return
    const edit = setVocalTunerStrength(tuner.id, trackId, value)
    if (isFinal) await store.perform(edit, 'persist', t.contributor.adjustVocalTunerStrength)
    else await store.perform(this.preview())
  }

  private get project() {
    return this.parts.store.get(ProjectState).project
  }

  private get audio() {
    return this.parts.store.get(AudioState)
  }

  private async startRecording(): Promise<void> {
    const { audioController } = this.parts
    await this.armed
    const { trackId } = this
    if (!this.isOpen || trackId === undefined) return
    const { cycleState, liveAudioBindingsState } = this.audio
    const hasMicrophone = liveAudioBindingsState.current.numberOfInputChannels > 0
    // It may have gone since then, and be back by now. Silence is no take.
    if (!hasMicrophone && !(await this.route(trackId))) return
    // A take is sung once through.
    if (cycleState.enabled) await audioController.setCycleState(cycleState.copy({ enabled: false }))
    await audioController.pause()
    await audioController.startRecording(this.audio.transportState.lastKnownPosition)
  }

  private tunerOf(trackId: string) {
    const track = this.project.getTrack(trackId)
    return track && findVocalTuner(track)
  }

  /** Answers whether the track gets the microphone, and tells the user if not. */
  private async route(trackId: string): Promise<boolean> {
    const { audioController, snackBarService } = this.parts
    try {
      const inputDeviceUid = await this.suggestInputDeviceUid()
      const routing = new TrackRouting({ record: true, armed: true, wires: Wire.mono, inputDeviceUid })
      await audioController.setTrackRouting(new TrackChannelId(trackId), routing)
      return true
    } catch (error) {
      snackBarService.showSnackBarAndReportError(t.studio.microphonePermission, error)
      return false
    }
  }

  private disarm(trackId: string): Promise<void> {
    return this.parts.audioController.removeTrackRouting(new TrackChannelId(trackId))
  }

  private async suggestInputDeviceUid(): Promise<DeviceUid | undefined> {
    const { audioController } = this.parts
    const { current } = audioController.getLiveAudioBindingsState()
    if (current.inputDeviceUid) return current.inputDeviceUid
    const devices = await audioController.enumerateInputDevices()
    return devices.find(({ isVirtualDefault }) => isVirtualDefault)?.uid ?? current.outputDeviceUid
  }

  private get latency(): number {
    const { current, latency } = this.devices
    const frames =
      latency.inputLatencySamples +
      latency.outputLatencySamples +
      latency.processingLatencySamples +
      latency.roundtripLatencyCorrectionTerm
    return frames / current.sampleRate
  }

  private follow(event: RecordingEvent): void {
    if (event.type === 'RecordingStartedEvent') {
      this.sampleRate = event.sampleRate
      this.tempo = this.project.tempo
      this.devices = this.parts.audioController.getLiveAudioBindingsState()
    } else if (event.type === 'RecordingFrameEvent') this.grow(event)
    else void this.complete(event)
  }

  private grow({ trackId, samplePosition, channels }: RecordingFrameEvent): void {
    if (channels.length === 0) return
    const { sampleRate } = this
    this.running ??= this.begin(trackId, samplePosition / sampleRate)
    const take = this.running
    take.writer.add(channels)
    if (samplePosition < 0) return
    take.peaks = take.peaks.append(channels, samplePosition, sampleRate, take.startPosition)
    void this.parts.store.perform(this.preview())
  }

  private begin(trackId: string, startPosition: number): RunningTake {
    const { latency, sampleRate } = this
    const { id: projectId, tempo } = this.project
    const startBeat = (this.tempo ?? tempo).positionToBeat(startPosition)
    const before = this.project.getTrack(trackId)?.regions.map(({ id }) => id)
    const place = { trackId, startPosition, startBeat, before, latency }
    const writer = this.parts.takeKeeper.begin(projectId, place, sampleRate)
    const completion = Promise.withResolvers<void>()
    return { ...place, writer, completion, peaks: PeakData.create() }
  }

  /** The take as far as it has come, and the tuner as the finger has it: previews begin anew each time. */
  private preview(): Command<unknown> {
    const { running, strength, trackId } = this
    const take =
      running && this.project.getTrack(running.trackId) ? showTake(running, this.project.tempo) : empty
    const isTuned = strength && trackId !== undefined && this.tunerOf(trackId)?.id === strength.tunerId
    return isTuned ? take.andThen(setVocalTunerStrength(strength.tunerId, trackId, strength.value)) : take
  }

  /** Edits of others, and an undo, drop what is only previewed. */
  private restorePreview(): void {
    const { running, strength, trackId } = this
    const hasLostTake =
      running && this.project.getTrack(running.trackId) && !this.project.maybeGetRegion(previewRegionId)
    const shown = trackId === undefined ? undefined : this.tunerOf(trackId)?.params.get('strength')
    const hasLostStrength = strength && shown !== undefined && Math.abs(shown - strength.value) >= 1e-6
    if (hasLostTake || hasLostStrength) void this.parts.store.perform(this.preview())
  }

  /** The engine ends a take whose microphone is gone. */
  private explainEnd(before: AudioState, now: AudioState): void {
    const { store, snackBarService } = this.parts
    const [lost, next] = [before, now].map(
      ({ liveAudioBindingsState }) => liveAudioBindingsState.current.inputDeviceUid,
    )
    if (now.recordingState.status !== 'recording' || !lost || equals(lost, next)) return
    // Without a track that wants it, the app itself has let the microphone go.
    if (store.get(TrackRoutingState).getArmedTracks('record').length === 0) return
    void snackBarService.showSnackBar(t.studio.microphoneLost, { duration: 5000 })
  }

  private async complete({ trackId, audioData, startPosition }: RecordingCompletedEvent): Promise<void> {
    const { store, snackBarService } = this.parts
    const { running, latency } = this
    this.running = undefined
    if (!running || !(audioData.blob instanceof BufferAudioBlob)) return
    const { writer, startBeat, before } = running
    const take = { trackId, startPosition, startBeat, before, latency, blob: audioData.blob }
    writer.end()
    await tellFailure(snackBarService, () => bringHome(take, writer, this.parts))
    await store.perform(new RemovePeakData(peakDataId))
    running.completion.resolve()
  }

  /** The microphone may have taken long, and somebody is about to sing on the same track by now. */
  private get isOpenAgain(): boolean {
    const latest = latestSessions.get(this.parts.store)
    return latest?.isOpen === true && latest.trackId === this.trackId
  }

  private async close(unsubscribe: () => void): Promise<void> {
    const { audioController } = this.parts
    this.isOpen = false
    await this.starting
    if (this.audio.recordingState.status === 'recording') await audioController.pause()
    if (this.running) await Promise.race([this.running.completion.promise, pause(takeEndTimeout)])
    // One of which nothing more is heard lies on the device, and is found there when the project opens next.
    await this.running?.writer.leave()
    await this.armed
    const { trackId, parts } = this
    if (trackId !== undefined && !this.isOpenAgain) {
      await this.disarm(trackId)
      if (isUnusedTrack(parts.store.rootStateStream.value, trackId)) await takeBackLastEdit(parts.store)
    }
    unsubscribe()
  }
}

const showTake = ({ trackId, peaks, startBeat }: RunningTake, tempo: ITempo): Command<unknown> =>
  new SetPeakData(peakDataId, peaks).andThen(
    new AddAudioRegion({
      ...plainAudioRegion,
      trackId,
      regionId: previewRegionId,
      data: previewData,
      dataStart: 0,
      dataEnd: previewData.duration,
      startBeat,
      length: peaks.lengthInSeconds * tempo.beatsPerSecond,
    }),
  )
