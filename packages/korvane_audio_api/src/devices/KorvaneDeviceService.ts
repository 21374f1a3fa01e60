/*
 * Keeps the host's audio devices, the engine's input routes and the store in step. Public changes
 * run one after another through a Sequencer; each asks the host or the engine first and then
 * records the outcome in the store. What the host reports about its devices comes back through a
 * subscription, is written to the store as the current bindings, and starts a recovery when
 * devices vanish that should be open. The requested bindings are kept apart from the current ones,
 * so that a later resume can ask for them again.
 */
import {
  DeviceUnavailableException,
  NoOutputDeviceException,
} from '@quavella/acp/audio/devices/DeviceException'
import { DeviceList } from '@quavella/acp/audio/devices/DeviceList'
import {
  RemoveTrackRouting,
  SetTrackRouting,
  TrackRoutingState,
} from '@quavella/acp/audio/routing/TrackRoutingState'
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { UpdateLiveAudioBindingsState } from '@quavella/acp/audio/state/audioCommands'
import type { DeviceUid } from '@quavella/acp/audio/state/DeviceDescription'
import type {
  LiveAudioBindingsInfo,
  LiveAudioBindingsState,
} from '@quavella/acp/audio/state/LiveAudioBindingsState'
import type { TrackRouting } from '@quavella/acp/audio/state/TrackRouting'
import type { Tracker } from '@quavella/acp/resources/TrackingHelper'
import { traverseCommand } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import { Logger } from '@quavella/qlogger/Logger'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { equals } from '@quavella/qutils/equals'
import { ignored } from '@quavella/qutils/promises'
import { Sequencer } from '@quavella/qutils/Sequencer'
import type { Subscription } from 'rxjs'
import type { DeviceInformation, EngineHost } from '../EngineHost.ts'
import { type EngineInvoker, projectRuntime } from '../EngineInvoker.ts'

const logger = new Logger('KorvaneDeviceService')

interface Options {
  readonly host: EngineHost
  readonly engine: EngineInvoker
  readonly store: BaseStore
  readonly tracker: Tracker | undefined
  /** The engine's number of a track of the open project. */
  readonly trackNumber: (trackId: string) => number
}

/** Opens and closes the audio devices, and leads their input to the tracks. */
export class KorvaneDeviceService {
  private readonly host: EngineHost
  private readonly engine: EngineInvoker
  private readonly store: BaseStore
  private readonly tracker: Tracker | undefined
  private readonly trackNumber: Options['trackNumber']
  private readonly subscription: Subscription
  /** One change of the devices at a time. */
  private readonly changes = new Sequencer()
  /** As last asked for. */
  private requested: LiveAudioBindingsInfo | undefined
  /**
   * The latest writing of a device report to the store. Opening and closing wait for it, so that
   * their callers find the store up to date.
   */
  private stored: Promise<void> = Promise.resolve()
  /** The devices are to be open. */
  private resumed = false

  constructor({ host, engine, store, tracker, trackNumber }: Options) {
    this.host = host
    this.engine = engine
    this.store = store
    this.tracker = tracker
    this.trackNumber = trackNumber
    this.subscription = host.deviceInformation.subscribe((information) => {
      // Has to be read before storeInformation sets active to false. A wanted closing doesn't
      // count as a loss, because suspend clears resumed first.
      const lost = this.bindings.active && !information && this.resumed
      this.stored = this.storeInformation(information)
      // Not awaited: the recovery queues up behind a change that is still running.
      if (lost) void this.recover()
    })
  }

  resume(bindings?: LiveAudioBindingsInfo): Promise<void> {
    // Steps inside a run call open or openDevices and not resume, which would queue behind the
    // very run that waits for it.
    return this.changes.run(async () => {
      let wanted = bindings ?? this.bindings.requested
      try {
        // The suggested device becomes part of the request, so it is stored and asked for again
        // next time.
        if (!wanted.outputDeviceUid)
          wanted = wanted.copy({ outputDeviceUid: await this.suggestOutputDevice() })
        await this.open(wanted)
      } catch (error) {
        this.track('Audio bindings error', wanted, { error: String(error) })
        throw error
      }
    })
  }

  suspend(): Promise<void> {
    return this.changes.run(async () => {
      // Comes before the closing, or the host's report of closed devices would look like a loss
      // and open them again.
      this.resumed = false
      await this.host.closeDevices()
      await this.stored
    })
  }

  setTrackRouting(channel: TrackChannelId, routing: TrackRouting): Promise<void> {
    return this.changes.run(async () => {
      // When this throws, no device has been touched and no route sent.
      this.routings.check(channel, routing, this.bindings.current.outputDeviceUid)
      // The order is device, engine, store: if the input can't be opened or the engine refuses the
      // route, the store keeps the old routing.
      if (routing.inputDeviceUid) await this.ensureInput(routing.inputDeviceUid, routing)
      const { record, monitored, armed, wires } = routing
      // A track that isn't armed gets a route without wires, while the store keeps the routing
      // with its wires for later.
      await this.engine.invoke({
        type: 'InputRouteSet',
        runtime: projectRuntime,
        track: this.trackNumber(channel.trackId),
        record,
        monitored,
        wires: armed ? wires.map(({ source, destination }) => ({ source, destination })) : [],
      })
      await this.store.perform(new SetTrackRouting({ channelId: channel, routing }))
    })
  }

  removeTrackRouting(channel: TrackChannelId): Promise<void> {
    return this.changes.run(async () => {
      // Goes first, so that the search below sees the remaining tracks alone.
      await this.removeRoutings([channel])
      // Unarmed tracks don't hold the input open: if one armed and one unarmed track use it,
      // removing the armed one closes it.
      const needsInput = this.routings.routings.values.some(
        ({ armed, inputDeviceUid }) => armed && inputDeviceUid,
      )
      const { requested } = this.bindings
      if (needsInput || !requested.inputDeviceUid) return
      logger.debug('Closing input device')
      // Opens the devices anew with the same output and no input channels.
      await this.open(withoutInput(requested))
    })
  }

  dispose(): void {
    // The devices stay as they are; suspend is what closes them.
    this.subscription.unsubscribe()
  }

  private get bindings(): LiveAudioBindingsState {
    return this.store.get(AudioState).liveAudioBindingsState
  }

  private get routings(): TrackRoutingState {
    return this.store.get(TrackRoutingState)
  }

  /** When the input can't be had, the output opens without it and no track has a routing any more. */
  private async open(bindings: LiveAudioBindingsInfo): Promise<void> {
    try {
      await this.openDevices(bindings)
    } catch (error) {
      logger.warn(
        `Failed to resume audio engine with requested bindings ${bindings}, retrying without input device.`,
        error,
      )
      // Without an input the routes would lead nowhere, so they go before the second attempt. If
      // that fails too, its error reaches the caller.
      await this.removeRoutings(this.routings.routings.keys.map((trackId) => new TrackChannelId(trackId)))
      await this.openDevices(withoutInput(bindings))
    }
  }

  private async openDevices(bindings: LiveAudioBindingsInfo): Promise<void> {
    // Both fields are set before the host is asked, since its report may arrive during the opening
    // and is judged and stored by them.
    this.requested = bindings
    this.resumed = true
    try {
      await this.host.openDevices(bindings)
    } catch (error) {
      throw toDeviceException(error)
    }
    await this.stored
  }

  private async suggestOutputDevice(): Promise<DeviceUid> {
    // Two failures are told apart: the devices can't be listed, or the list holds no output to
    // suggest.
    const devices = await this.host.enumerateDevices().catch((error) => {
      throw toDeviceException(error)
    })
    const device = DeviceList.withVirtualDefaults(devices).suggestDefaultOutputDevice()
    if (!device) throw new NoOutputDeviceException()
    return device.uid
  }

  /** When it can't be had, everything stays as it was. */
  private async ensureInput(uid: DeviceUid, routing: TrackRouting): Promise<void> {
    const { requested, current } = this.bindings
    const channels = this.routings.getNeededInputChannels(routing)
    // With 2 channels open on the same device, a routing that needs 1 changes nothing, and one
    // that needs 4 opens the device again with 4.
    if (equals(requested.inputDeviceUid, uid) && current.numberOfInputChannels >= channels) return
    logger.debug(`Opening ${uid} with ${channels} input channels`)
    try {
      // Calls openDevices and not open, whose second attempt would remove the routings of all
      // tracks.
      await this.openDevices(requested.copy({ inputDeviceUid: uid, numberOfInputChannels: channels }))
    } catch (error) {
      logger.warn(`Failed to open input device ${uid}`, error)
      // Goes back to the bindings from before. A failure here is ignored, since the caller is told
      // about the input in any case.
      await ignored(this.open(requested))
      throw new DeviceUnavailableException('Failed to open input device.')
    }
  }

  /** A track that is gone has lost its route already. */
  private async removeRoutings(channels: readonly TrackChannelId[]): Promise<void> {
    for (const { trackId } of channels) {
      const track = this.trackNumber(trackId)
      // One at a time, and an error doesn't keep the remaining tracks from losing their routes.
      await ignored(this.engine.invoke({ type: 'InputRouteRemove', runtime: projectRuntime, track }))
    }
    // The store changes once for all channels, after the engine has been asked about each.
    await this.store.perform(traverseCommand(channels, (channel) => new RemoveTrackRouting(channel)))
  }

  private async storeInformation(information: DeviceInformation | undefined): Promise<void> {
    const before = this.bindings
    // Until this service has asked for devices itself, the request already in the store stands.
    const requested = this.requested ?? before.requested
    const state = information
      ? before.copy({ requested, active: true, ...describe(information, before, requested) })
      : before.copy({ requested, active: false })
    await this.store.perform(new UpdateLiveAudioBindingsState(state))
    // Latencies are reported again and again.
    const isNew = !before.active || !equals(before.current, state.current)
    if (state.active && isNew) this.track('Audio bindings ok', state.current)
  }

  private track(
    event: string,
    bindings: LiveAudioBindingsInfo,
    details: { readonly error?: string } = {},
  ): void {
    this.tracker?.event(event, `${bindings.outputDeviceUid ?? ''}`, { ...details, bindings: `${bindings}` })
  }

  private async recover(): Promise<void> {
    logger.warn(`Lost the audio devices: ${this.bindings.current}`)
    // Asks again for the stored request. Nobody waits for the outcome, so a failure ends in the
    // log.
    await this.resume().catch((error) => logger.warn('No audio device can be had', error))
  }
}

const withoutInput = (bindings: LiveAudioBindingsInfo): LiveAudioBindingsInfo =>
  bindings.copy({ inputDeviceUid: undefined, numberOfInputChannels: 0 })

const toDeviceException = (error: unknown): DeviceUnavailableException =>
  new DeviceUnavailableException(error instanceof Error ? error.message : String(error))

/**
 * Splits a report into current bindings and latencies. The block size comes from the request, not
 * from the report. The input device is named apart from the rest, so that its key is there even
 * when undefined and an earlier input doesn't linger.
 */
function describe(
  information: DeviceInformation,
  { current, latency }: LiveAudioBindingsState,
  { blockSize }: LiveAudioBindingsInfo,
) {
  const { inputLatencySamples, outputLatencySamples, inputDeviceUid, ...effective } = information
  return {
    current: current.copy({ ...effective, inputDeviceUid, blockSize }),
    latency: latency.copy({ inputLatencySamples, outputLatencySamples }),
  }
}
