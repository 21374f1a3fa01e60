/*
 * Checks how parameter paths are resolved against a track whose effect chain holds awkward
 * entries: a doubled id, missing values, a plug-in and an effect without a definition. The same
 * track serves the found and the refused paths, and the last tests take parts away from it and
 * look at freshly made entries.
 */
import { ParamPath } from '@quavella/qparam/ParamPath'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { MixerChannelState, sendState } from '@quavella/qproject/channels/MixerChannelState'
import { Engine } from '@quavella/qproject/instruments/Engine'
import { SynthInstrumentProfile } from '@quavella/qproject/instruments/InstrumentProfile'
import { SoftwareInstrumentState } from '@quavella/qproject/instruments/SoftwareInstrumentState'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { expect, test } from 'vitest'
import { Synth84Definition } from '../instrument_registry/synthesizers.ts'
import { DelayFxDefinition } from './definitions/delays.ts'
import { PluginFxDefinition } from './FxDefinition.ts'
import { FxDefinitionsState } from './FxDefinitionsState.ts'
import { toFxInfo } from './FxStateUtil.ts'
import { lookupMixerParamInfo, lookupParamInfo } from './ParamInfoLookup.ts'

const plugin = PluginFxDefinition.of({ identifier: 'vst', name: 'Plug-in' })
const definitions = FxDefinitionsState.empty.setPluginDefinitions([plugin])
const delay = (id: string, mix: number) => toFxInfo(DelayFxDefinition, id).setParamValue('mix', mix)
/**
 * Each odd entry stands for one case. The two with the id "two" differ in their mix, which shows
 * the one that was found; "old" has a definition but no values; "plugin" has a value but no
 * parameter in its definition; the name of "gone" belongs to no effect.
 */
const channel = new MixerChannelState({
  id: new TrackChannelId('t'),
  sends: [sendState(-6), sendState(-12)],
  inserts: [
    delay('one', 0.1),
    delay('two', 0.2),
    delay('two', 0.3),
    delay('old', 0.4).copy({ params: SortedMap.empty }),
    toFxInfo(plugin, 'plugin').setParamValue('mix', 1),
    delay('gone', 0.5).copy({ name: 'constructor' }),
  ],
})
const track = new Track({
  id: 't',
  type: TrackType.keyboard,
  mixerChannelState: channel,
  softwareInstrumentState: new SoftwareInstrumentState({
    profile: new SynthInstrumentProfile({ engine: Engine.synth84 }),
    paramStates: Synth84Definition.defaultParams,
  }),
})

// The last column is the path that the result bears. "delayfx.1.mix" counts from 0 among the
// delays, meets the entry "two" and comes back in the form with the id. The value 0.2, not 0.3,
// shows that the first entry with an id counts.
test.each([
  ['channelparam.volume', 'channel volume', 0, 'channelparam.volume'],
  ['channelparam.send0', 'channel reverb', -6, 'channelparam.send0'],
  ['softinstparam.freq-cutoff', 'instrument freq-cutoff', 24_000, 'softinstparam.freq-cutoff'],
  ['fxid.one.mix', 'Delay Decay', 0.1, 'fxid.one.mix'],
  ['fxid.two.mix', 'Delay Decay', 0.2, 'fxid.two.mix'],
  ['delayfx.1.mix', 'Delay Decay', 0.2, 'fxid.two.mix'],
])('%s is "%s"', (path, label, value, key) => {
  const info = lookupParamInfo(track, definitions, ParamPath.parse(path))
  expect([info?.label, info?.state.value, info?.state.path.key]).toEqual([label, value, key])
})

// Four entries are named "delayfx", so the places 0 to 3 exist and 4 does not. The paths after it
// have a place that isn't made of digits, or too few or too many parts.
test.each([
  'channelparam.preGain',
  'softinstparam.none',
  'fxid.none.mix',
  'fxid.one.none',
  'fxid.old.mix',
  'fxid.plugin.mix',
  'fxid.gone.mix',
  'delayfx.4.mix',
  'delayfx.x.mix',
  'delayfx.-1.mix',
  'delayfx..mix',
  'delayfx.mix',
  'delayfx.1.mix.more',
])('%s names no parameter', (path) => {
  expect(lookupParamInfo(track, definitions, ParamPath.parse(path))).toBeUndefined()
})

test('what the channel or track lacks is not found', () => {
  const send = ParamPath.parse('channelparam.send0')
  expect(lookupMixerParamInfo(channel.copy({ sends: [] }), definitions, send)).toBeUndefined()
  // Without an instrument there is nothing to ask, which must give `undefined` and not an error.
  const silent = track.copy({ softwareInstrumentState: undefined })
  expect(lookupParamInfo(silent, definitions, ParamPath.parse('softinstparam.attack'))).toBeUndefined()
})

test('a new entry of a chain has every parameter at its default; one of a plug-in names it', () => {
  // The controls come in the order of their names, and "on" is among them although the table of
  // the effect needn't list it.
  expect(toFxInfo(DelayFxDefinition, 'id').toJson()).toEqual({
    name: 'delayfx',
    id: 'id',
    controls: {
      bpmsync: 0,
      drywetmix: 0.5,
      highcut: 20_000,
      lowcut: 0,
      mix: 0.3,
      on: 1,
      time: 0.5,
    },
    displayName: 'Delay',
  })
  expect(toFxInfo(plugin, 'id').toJson()).toEqual({
    name: 'vst',
    id: 'id',
    controls: {},
    displayName: 'Plug-in',
    pluginId: 'vst',
  })
})
