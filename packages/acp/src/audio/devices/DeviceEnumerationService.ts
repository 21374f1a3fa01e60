/*
 * Reads the devices from the engine and writes the outputs to the audio state: once in `init`,
 * then after each device change or switch of the output in use. Inputs are not kept in the state
 * but read anew on each request. `init` must come first, as it sets the store that the other
 * methods use.
 */
import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { Logger } from '@quavella/qlogger/Logger'
import { equals } from '@quavella/qutils/equals'
import { latestAsyncListen } from '@quavella/qutils/streams'
import { distinctUntilChanged, map, merge, type Subscription, skip } from 'rxjs'
import { AudioState } from '../state/AudioState.ts'
import { UpdateOutputDevices } from '../state/audioCommands.ts'
import type { DeviceDescription } from '../state/DeviceDescription.ts'
import type { KorvaneAudioApi } from '../state/KorvaneAudioApi.ts'
import { DeviceList } from './DeviceList.ts'

const logger = new Logger('DeviceEnumerationService', { scope: 'ACP' })

/** Keeps the list of output devices in the audio state up to date. */
export class DeviceEnumerationService implements Service {
  private readonly api: KorvaneAudioApi
  private store!: BaseStore
  private subscription: Subscription | undefined

  constructor(api: KorvaneAudioApi) {
    this.api = api
  }

  async init(store: BaseStore): Promise<void> {
    this.store = store
    await this.refreshOutputDevices()
    // A refresh changes the audio state itself, so this stream must not pass on an unchanged
    // output, or each refresh would set off the next. The first value is skipped because the list
    // has just been read.
    const outputInUse = store.stateStream(AudioState).pipe(
      map(({ liveAudioBindingsState }) => liveAudioBindingsState.current.outputDeviceUid),
      distinctUntilChanged(equals),
      skip(1),
    )
    this.subscription = latestAsyncListen(merge(this.api.deviceChangeStream, outputInUse), () =>
      this.refreshOutputDevices(),
    )
  }

  async dispose(): Promise<void> {
    // There is no subscription yet if `init` has not got that far.
    this.subscription?.unsubscribe()
  }

  /** Those that go together with the requested output device. */
  async enumerateInputDevices(): Promise<readonly DeviceDescription[]> {
    // Taken before the wait, so a request made during the enumeration doesn't affect this answer.
    const { requested } = this.store.get(AudioState).liveAudioBindingsState
    const devices = await this.enumerateDevices()
    const output = requested.outputDeviceUid
    return output ? devices.getCompatibleInputDevices(output) : devices.inputDevices
  }

  private async enumerateDevices(): Promise<DeviceList> {
    return DeviceList.withVirtualDefaults(await this.api.enumerateDevices())
  }

  private async refreshOutputDevices(): Promise<void> {
    // A failure is only logged: the state keeps its last list, `init` still completes, and the
    // next change tries again.
    try {
      const { outputDevices } = await this.enumerateDevices()
      logger.debug(`Refreshed output devices: ${outputDevices.map(({ name }) => name)}`)
      await this.store.perform(new UpdateOutputDevices(outputDevices))
    } catch (error) {
      logger.warn('Failed to refresh output devices', error)
    }
  }
}
