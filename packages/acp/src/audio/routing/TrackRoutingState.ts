import { carrying, ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { SubState } from '@quavella/freedux/SubState'
import type { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { data } from '@quavella/qutils/data'
import { equals } from '@quavella/qutils/equals'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { DeviceUnavailableException } from '../devices/DeviceException.ts'
import type { DeviceUid } from '../state/DeviceDescription.ts'
import type { TrackRouting } from '../state/TrackRouting.ts'

/** The input routings of the tracks that have one. */
export class TrackRoutingState extends data<{
  /** By track id. */
  routings: SortedMap<TrackRouting>
}>(SubState) {
  static readonly empty = new TrackRoutingState({ routings: SortedMap.empty })

  /** Refuses a routing whose input device can't be open beside the output device or the other tracks' inputs. */
  check(channel: TrackChannelId, { inputDeviceUid }: TrackRouting, output: DeviceUid | undefined): void {
    if (!inputDeviceUid) return
    if (inputDeviceUid.backend !== output?.backend) {
      throw new DeviceUnavailableException('Input and output devices must use the same backend.')
    }
    const others = this.routings.filter((_, trackId) => trackId !== channel.trackId).values
    if (others.some((other) => other.inputDeviceUid && !equals(other.inputDeviceUid, inputDeviceUid))) {
      throw new DeviceUnavailableException(
        'Multiple input devices are not supported by the current audio backend.',
      )
    }
  }

  /** The tracks that record their input, or play it through. */
  getArmedTracks(use: 'record' | 'monitored'): readonly string[] {
    return this.routings.filter((routing) => routing.armed && routing[use]).keys
  }

  /** The input channels that this routing takes together with those in force. */
  getNeededInputChannels(routing: TrackRouting): number {
    const inForce = this.routings.values.filter(({ armed }) => armed)
    return Math.max(...[routing, ...inForce].map(({ neededInputChannels }) => neededInputChannels))
  }
}

export class SetTrackRouting extends carrying<{ channelId: TrackChannelId; routing: TrackRouting }>() {}

export class RemoveTrackRouting extends ValueCommand<TrackChannelId> {}

export const trackRoutingInterpreter = new Interpreter(RootState.lens(TrackRoutingState))
  .on(SetTrackRouting, ({ channelId, routing }, run) =>
    run.modifySlice((state) => state.copy({ routings: state.routings.set(channelId.trackId, routing) })),
  )
  .on(RemoveTrackRouting, ({ value: channelId }, run) =>
    run.modifySlice((state) => state.copy({ routings: state.routings.delete(channelId.trackId) })),
  )
