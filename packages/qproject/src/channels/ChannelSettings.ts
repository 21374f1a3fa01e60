/*
 * Decodes the stored JSON of a mixer channel, holds the result and writes it back. `fromJson`
 * reads each field with a codec and hands every effect to FxInfo, and `toJson` is its counterpart
 * under the same keys. `reset` starts from `empty`, so a changed default there changes what a
 * reset channel gets.
 */
import { ChannelParamPath } from '@quavella/qparam/ParamPath'
import { list, number, object, optional, text } from '@quavella/qutils/codecs'
import { valueData } from '@quavella/qutils/data'
import type { Json, JsonObject } from '@quavella/qutils/json'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { FxInfo } from './FxInfo.ts'
import { send0Factory } from './MixerChannelState.ts'

/** Stored flags are numbers; a stored `true` reads as false. */
const isOne = (json: Json | undefined) => json === 1

/**
 * Sorted by key, so the stored order is lost: `volume, pan` is written back as `pan, volume`.
 */
const hidden = (names: readonly string[]) =>
  SortedMap.by(
    names.map((name) => new ChannelParamPath(name)),
    (path) => path.key,
  )

/** The stored form of one mixer channel, in presets and projects. */
export class ChannelSettings extends valueData<{
  /**
   * Undefined means that the JSON gave no number; it is written as null, not as 0.
   */
  volume?: number | undefined
  preGain?: number | undefined
  soloed: boolean
  muted: boolean
  pan?: number | undefined
  fxBypassed: boolean
  fx: readonly FxInfo[]
  /** The level of each send, the first feeding the reverb. */
  sends: readonly (number | undefined)[]
  /** By path key. */
  hiddenControls: SortedMap<ChannelParamPath>
}>() {
  static readonly empty = new ChannelSettings({
    volume: 0,
    preGain: 0,
    soloed: false,
    muted: false,
    pan: 0.5,
    fxBypassed: false,
    fx: [],
    sends: [],
    hiddenControls: SortedMap.empty,
  })

  /**
   * `fx` and `sends` have no fallback here; the migrator supplies missing `sends` beforehand. Only
   * `hidden_controls` may be absent.
   */
  static fromJson(json: JsonObject): ChannelSettings {
    return new ChannelSettings({
      volume: optional(number).read(json.volume),
      preGain: optional(number).read(json.preGain),
      soloed: isOne(json.soloed),
      muted: isOne(json.muted),
      pan: optional(number).read(json.pan),
      fxBypassed: isOne(json.fxBypassed),
      fx: list(object).read(json.fx).map(FxInfo.fromJson),
      sends: list(object)
        .read(json.sends)
        .map(({ volume }) => optional(number).read(volume)),
      hiddenControls: hidden(optional(list(text)).read(json.hidden_controls) ?? []),
    })
  }

  /**
   * A send without a level still gets its entry, since sends are told apart by their place.
   */
  toJson(): JsonObject {
    return {
      v: 1,
      volume: this.volume ?? null,
      preGain: this.preGain ?? null,
      soloed: Number(this.soloed),
      muted: Number(this.muted),
      pan: this.pan ?? null,
      fxBypassed: Number(this.fxBypassed),
      fx: this.fx.map((effect) => effect.toJson()),
      sends: this.sends.map((volume) => ({ volume: volume ?? null })),
      hidden_controls: this.hiddenControls.values.map((path) => path.paramName),
    }
  }

  /** The mix as it is for a new channel; the effects stay. */
  reset(): ChannelSettings {
    const { fx, hiddenControls } = this
    // One send always results: `[-3, 2]` gives `[-3]`, and `[]` gives `[-20]`. With `??` a level
    // of 0 is kept.
    return ChannelSettings.empty.copy({ fx, hiddenControls, sends: [this.sends[0] ?? send0Factory.min] })
  }
}
