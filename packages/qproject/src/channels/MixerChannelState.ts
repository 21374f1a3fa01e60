import { formatterPan, formatterVolDb, getNormalizedFormatter } from '@quavella/qparam/formatters'
import { ParamFactory } from '@quavella/qparam/ParamFactory'
import { ParamInfo } from '@quavella/qparam/ParamInfo'
import { ChannelParamPath, FxParamPath, type ParamPath } from '@quavella/qparam/ParamPath'
import { ParamState } from '@quavella/qparam/ParamState'
import { valueData } from '@quavella/qutils/data'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { type ChannelId, MasterChannelId, type TrackChannelId } from './ChannelId.ts'
import type { FxInfo } from './FxInfo.ts'

export const channelParamPathVolume = new ChannelParamPath('volume')
export const channelParamPathPan = new ChannelParamPath('pan')
export const channelParamPathPreGain = new ChannelParamPath('preGain')
/** The first send feeds the reverb bus. */
export const channelParamPathSend0 = new ChannelParamPath('send0')

export const volumeFactory = new ParamFactory('volume', { min: -20, max: 6, formatter: formatterVolDb })
export const panFactory = new ParamFactory('pan', { value: 0.5, formatter: formatterPan })
export const preGainFactory = new ParamFactory('preGain', { min: -20, max: 10, formatter: formatterVolDb })
export const send0Factory = new ParamFactory('send0', {
  min: -20,
  max: 6,
  value: -20,
  formatter: getNormalizedFormatter(-20),
})

interface Defaulted {
  muted: boolean
  soloed: boolean
  /** Some track is soloed. */
  otherChannelSolo: boolean
  fxBypassed: boolean
  /** From 0, left, to 1, right. */
  pan: ParamState
  /** Volume, pre-gain and sends are in decibels. */
  volume: ParamState
  preGain: ParamState
  sends: readonly ParamState[]
  /** The chain of effects, in the order in which the sound passes them. */
  inserts: readonly FxInfo[]
  /** Channel parameters without a control on the screen, by path key. */
  hiddenControls: SortedMap<ChannelParamPath>
}

const defaults: Defaulted = {
  muted: false,
  soloed: false,
  otherChannelSolo: false,
  fxBypassed: false,
  pan: new ParamState({ path: channelParamPathPan, factory: panFactory, value: panFactory.value }),
  volume: new ParamState({ path: channelParamPathVolume, factory: volumeFactory, value: 0 }),
  preGain: new ParamState({ path: channelParamPathPreGain, factory: preGainFactory, value: 0 }),
  sends: [],
  inserts: [],
  hiddenControls: SortedMap.empty,
}

/** All settings of one mixer channel. */
export class MixerChannelState extends valueData<{ id: ChannelId } & Defaulted>() {
  static readonly master = new MixerChannelState({ id: new MasterChannelId() })

  constructor(fields: { id: ChannelId } & Partial<Defaulted>) {
    super({ ...defaults, ...fields })
  }

  /** A new track's channel, with its send to the reverb closed. */
  static track(id: TrackChannelId): MixerChannelState {
    return new MixerChannelState({ id, sends: [sendState(send0Factory.min)] })
  }

  /** The parameters that can be automated. */
  allParamPaths(): ParamPath[] {
    const ofEffects = this.inserts.flatMap(({ id, params }) =>
      params.keys.map((control) => new FxParamPath(id, control)),
    )
    return [channelParamPathVolume, channelParamPathPan, channelParamPathSend0, ...ofEffects]
  }

  lookupChannelParamInfo(path: ParamPath): ParamInfo | undefined {
    const [send] = this.sends
    if (path.equals(channelParamPathVolume))
      return new ParamInfo({ state: this.volume, label: 'channel volume' })
    if (path.equals(channelParamPathPan)) return new ParamInfo({ state: this.pan, label: 'channel pan' })
    if (path.equals(channelParamPathSend0) && send)
      return new ParamInfo({ state: send, label: 'channel reverb' })
    return undefined
  }
}

export const sendState = (value: number): ParamState =>
  new ParamState({ path: channelParamPathSend0, factory: send0Factory, value })
