import type { Controller } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import type { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import type { AudioBlob, BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Track } from '@quavella/qproject/tracks/Track'
import { pause } from '@quavella/qutils/pause'
import { filter, firstValueFrom, map, type Observable } from 'rxjs'
import { ProjectState } from '../../project_management/ProjectState.ts'
import type { DeviceEnumerationService } from '../devices/DeviceEnumerationService.ts'
import type { RecorderService } from '../recording/RecorderService.ts'
import type { RecordResult } from '../recording/RecordResult.ts'
import { RemoveTrackRouting, SetTrackRouting } from '../routing/TrackRoutingState.ts'
import { AudioState } from '../state/AudioState.ts'
import { UpdateRecordingState } from '../state/audioCommands.ts'
import type { CycleState } from '../state/CycleState.ts'
import type { DeviceDescription } from '../state/DeviceDescription.ts'
import type { KorvaneAudioApi } from '../state/KorvaneAudioApi.ts'
import type { LiveAudioBindingsState } from '../state/LiveAudioBindingsState.ts'
import type { MetronomeState } from '../state/MetronomeState.ts'
import { RecordingState } from '../state/RecordingState.ts'
import type { TrackRouting } from '../state/TrackRouting.ts'

/** Milliseconds for what was played last to come out of the engine. */
const latencyAllowance = 200

/** The screens' entry to the sound engine. What the engine refuses fails here too. */
export class AudioController implements Controller {
  private readonly api: KorvaneAudioApi
  private readonly recorder: RecorderService
  private readonly devices: DeviceEnumerationService
  private store!: BaseStore
  /** Counts the takes: the end of an old one must not touch the state of the next. */
  private take = 0

  constructor(api: KorvaneAudioApi, recorder: RecorderService, devices: DeviceEnumerationService) {
    this.api = api
    this.recorder = recorder
    this.devices = devices
  }

  async init(store: BaseStore): Promise<void> {
    this.store = store
  }

  async dispose(): Promise<void> {}

  play(): Promise<void> {
    return this.api.play()
  }

  /** To stop, pause and then seek. */
  pause(): Promise<void> {
    return this.api.pause()
  }

  /** In seconds; negative ones count as 0. */
  setTimelinePosition(seconds: number, { ignoreIfOutsideCycle = true } = {}): Promise<void> {
    return this.api.setTimelinePosition(seconds, ignoreIfOutsideCycle)
  }

  setCycleState(cycle: CycleState): Promise<void> {
    return this.api.setCycleState(cycle)
  }

  setMetronomeState(metronome: MetronomeState): Promise<void> {
    return this.api.setMetronomeState(metronome)
  }

  /** Ready once the take runs, from this second on; it ends when the transport stops, for whatever reason. */
  async startRecording(position: number): Promise<void> {
    const take = ++this.take
    const update = async (state: RecordingState) => {
      if (take === this.take) await this.store.perform(new UpdateRecordingState(state))
    }
    await update(new RecordingState({ status: 'recording', position }))
    try {
      await this.api.startRecording(position)
    } catch (error) {
      await update(RecordingState.empty)
      throw error
    }
    this.recorder.startRecording(position)
    void this.followTake(position, update)
  }

  /**
   * One list for each audio track whose take is complete, and one for all note tracks together.
   * @public For whoever takes in what was recorded, notes included.
   */
  get recordResults(): Observable<readonly RecordResult[]> {
    return this.recorder.recordResults
  }

  private async followTake(
    position: number,
    update: (state: RecordingState) => Promise<void>,
  ): Promise<void> {
    const states = this.store.stateStream(AudioState)
    const transports = states.pipe(map(({ transportState }) => transportState))
    const { lastKnownPosition } = await firstValueFrom(transports.pipe(filter(({ playing }) => !playing)))
    this.recorder.stopRecording(lastKnownPosition)
    await update(new RecordingState({ status: 'processing', position }))
    await pause(latencyAllowance)
    await update(RecordingState.empty)
  }

  suspend(): Promise<void> {
    return this.api.suspend()
  }

  resume(): Promise<void> {
    return this.api.resume()
  }

  inflateAudioBlob(blob: AudioBlob): Promise<BufferAudioBlob> {
    return this.api.inflateAudioBlob(blob)
  }

  /** Only audio and note tracks take live input; for others nothing happens. */
  async setTrackRouting(channel: TrackChannelId, routing: TrackRouting): Promise<void> {
    const track = this.getTrack(channel)
    if (track?.isAudio) await this.api.setTrackRouting(channel, routing)
    if (track?.isNote) await this.store.perform(new SetTrackRouting({ channelId: channel, routing }))
  }

  /** Also for a track that is gone. */
  async removeTrackRouting(channel: TrackChannelId): Promise<void> {
    if (this.getTrack(channel)?.isNote) await this.store.perform(new RemoveTrackRouting(channel))
    else await this.api.removeTrackRouting(channel)
  }

  enumerateInputDevices(): Promise<readonly DeviceDescription[]> {
    return this.devices.enumerateInputDevices()
  }

  getLiveAudioBindingsState(): LiveAudioBindingsState {
    return this.store.get(AudioState).liveAudioBindingsState
  }

  private getTrack({ trackId }: TrackChannelId): Track | undefined {
    return this.store.get(ProjectState).project.getTrack(trackId)
  }
}
