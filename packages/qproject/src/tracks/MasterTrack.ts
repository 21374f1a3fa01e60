/*
 * Pairs the mixer channel and the preset of the master track under a fixed name, with one shared
 * `empty` value to start from.
 */
import { data } from '@quavella/qutils/data'
import { MixerChannelState } from '../channels/MixerChannelState.ts'
import { TrackPreset } from '../presets/TrackPreset.ts'

/** Where all tracks and buses come together. */
export class MasterTrack extends data<{ mixerChannelState: MixerChannelState; trackPreset: TrackPreset }>() {
  static readonly empty = new MasterTrack({
    mixerChannelState: MixerChannelState.master,
    trackPreset: TrackPreset.empty,
  })

  get name(): string {
    return 'Master'
  }
}
