import { data } from '@quavella/qutils/data'
import type { SortedMap } from '@quavella/qutils/SortedMap'
import type { MixerChannelState } from '../channels/MixerChannelState.ts'

/** One user's private view of which tracks are muted and soloed. */
export class LocalOverride extends data<{
  enabled: boolean
  /** By track id. */
  trackOverrides: SortedMap<MixerChannelState>
}>() {}
