import { type ChannelId, TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { ChannelSettings } from '@quavella/qproject/channels/ChannelSettings'
import type { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { MixerChannelState } from '@quavella/qproject/channels/MixerChannelState'
import { SortedMap } from '@quavella/qutils/SortedMap'
import type { FxDefinition } from '../fx_registry/FxDefinition.ts'

type FxDefinitions = SortedMap<FxDefinition>

/** The stored form of a channel as it is now. */
export const fromMixerChannelState = (state: MixerChannelState): ChannelSettings =>
  new ChannelSettings({
    volume: state.volume.value,
    preGain: state.preGain.value,
    soloed: state.soloed,
    muted: state.muted,
    pan: state.pan.value,
    fxBypassed: state.fxBypassed,
    fx: state.inserts,
    sends: state.sends.map(({ value }) => value),
    hiddenControls: state.hiddenControls,
  })

/** A new channel with these settings; `base`, when given, keeps all but its effects and the levels of its sends. */
export function toMixerChannelState(
  channelId: ChannelId,
  settings: ChannelSettings,
  definitions: FxDefinitions,
  base: MixerChannelState = newChannel(channelId, settings),
): MixerChannelState {
  return base.copy({
    inserts: settings.fx.map((effect) => hydrateParams(effect, definitions)),
    sends: base.sends.map((send, index) => {
      // A level that is stored as null keeps what there is; one that is missing counts as 0.
      const stored = index < settings.sends.length ? settings.sends[index] : 0
      return stored === undefined ? send : send.copy({ value: stored })
    }),
  })
}

function newChannel(id: ChannelId, settings: ChannelSettings): MixerChannelState {
  const { muted, soloed, fxBypassed, hiddenControls, pan, volume, preGain = 0 } = settings
  if (pan === undefined || volume === undefined) throw new TypeError('Channel settings lack pan or volume')
  const plain =
    id instanceof TrackChannelId ? MixerChannelState.track(id) : new MixerChannelState({ id, sends: [] })
  return plain.copy({
    muted,
    soloed,
    fxBypassed,
    hiddenControls,
    pan: plain.pan.copy({ value: pan }),
    volume: plain.volume.copy({ value: volume }),
    preGain: plain.preGain.copy({ value: preGain }),
  })
}

/** The effect with the defaults of the controls that it lacks; the same one when it lacks none. */
export function hydrateParams(effect: FxInfo, definitions: FxDefinitions): FxInfo {
  const missing = definitions.get(effect.name)?.params.filter(({ name }) => !effect.params.has(name)) ?? []
  if (missing.length === 0) return effect
  const defaults = missing.map(({ name, value }) => [name, value] as const)
  return effect.copy({ params: SortedMap.of([...effect.params, ...defaults]) })
}
