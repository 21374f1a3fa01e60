import { valueData } from '@quavella/qutils/data'

export class MetronomeState extends valueData<{
  enabled: boolean
  /** In decibels, as a channel's volume. */
  volume: number
  /** Bars of clicks before beat 0, or before a take when the metronome is off. */
  preRollBars: number
  /** Index into `MetronomeStyles.styleInfos`. */
  style: number
  /** Set: the metronome runs by itself at this tempo, over one bar, whatever the transport does. */
  freeRunningBpm?: number | undefined
}>() {
  /** The studio sets a volume of its own. */
  static readonly empty = new MetronomeState({ enabled: false, volume: -10, preRollBars: 2, style: 0 })

  toggleEnabled(): MetronomeState {
    return this.copy({ enabled: !this.enabled })
  }
}
