import type { Controller } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import type { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import type { AudioBlob, BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { filter, firstValueFrom } from 'rxjs'
import { ProjectState } from '../../project_management/ProjectState.ts'
import { AudioState } from '../AudioState.ts'
import { UpdateRecordingState } from '../audioCommands.ts'
import type { DeviceDescription } from '../devices/DeviceDescription.ts'
import type { DeviceEnumerationService } from '../devices/DeviceEnumerationService.ts'
import type { LiveAudioBindingsState } from '../devices/LiveAudioBindingsState.ts'
import type { KorvaneAudioApi } from '../KorvaneAudioApi.ts'
import { RecordingState } from '../recording/RecordingState.ts'
import type { TrackRouting } from '../routing/TrackRouting.ts'
import type { CycleState } from './CycleState.ts'
import type { MetronomeState } from './MetronomeState.ts'

/** Milliseconds for what was played last to come out of the engine. */
const latencyAllowance = 200

/** The screens' entry to the sound engine. What the engine refuses fails here too. */
export class AudioController implements Controller {
  private readonly api: KorvaneAudioApi
  private readonly devices: DeviceEnumerationService
  private store!: BaseStore
  /** Counts the takes: the end of an old one must not touch the state of the next. */
  private take = 0

  constructor(api: KorvaneAudioApi, devices: DeviceEnumerationService) {
    this.api = api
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
    void this.followTake(position, update)
  }

  private async followTake(
    position: number,
    update: (state: RecordingState) => Promise<void>,
  ): Promise<void> {
    const states = this.store.stateStream(AudioState)
    await firstValueFrom(states.pipe(filter(({ transportState }) => !transportState.playing)))
    await update(new RecordingState({ status: 'processing', position }))
    await new Promise<void>((resolve) => setTimeout(resolve, latencyAllowance))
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

  /** Only audio tracks take live input; for others nothing happens. */
  async setTrackRouting(channel: TrackChannelId, routing: TrackRouting): Promise<void> {
    const { project } = this.store.rootStateStream.value.get(ProjectState)
    if (project.getTrack(channel.trackId)?.isAudio) await this.api.setTrackRouting(channel, routing)
  }

  /** Also for a track that is gone. */
  removeTrackRouting(channel: TrackChannelId): Promise<void> {
    return this.api.removeTrackRouting(channel)
  }

  enumerateInputDevices(): Promise<readonly DeviceDescription[]> {
    return this.devices.enumerateInputDevices()
  }

  getLiveAudioBindingsState(): LiveAudioBindingsState {
    return this.store.rootStateStream.value.get(AudioState).liveAudioBindingsState
  }
}
