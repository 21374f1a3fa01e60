/*
 * Checks channel ids, channel parameters, the JSON forms of effects and settings, the migration of
 * old settings and the rewriting of quick control paths. One chorus effect serves as the sample
 * throughout, copied under other ids where a chain is needed. Where text is compared through
 * `encodeJson`, the order of the keys counts too; the object matchers ignore it.
 */
import { ChannelParamPath, FxParamPath, ParamPath } from '@quavella/qparam/ParamPath'
import { encodeJson, type Json } from '@quavella/qutils/json'
import { md5 } from 'js-md5'
import { describe, expect, test } from 'vitest'
import { BusChannelId, InputChannelId, MasterChannelId, TrackChannelId } from './ChannelId.ts'
import { ChannelSettings } from './ChannelSettings.ts'
import {
  ChannelSettingsMigrator,
  migrateQuickControls,
  migrateQuickControlsForSettings,
} from './ChannelSettingsMigrator.ts'
import { FxInfo } from './FxInfo.ts'
import { channelParamPathSend0, MixerChannelState } from './MixerChannelState.ts'
import { QuickControl } from './QuickControl.ts'

/**
 * The names `10` and `9` tell text order from number order: a plain object would list 9 first, the
 * sorted map lists 10 first.
 */
const chorus = FxInfo.fromJson({ name: 'chorusfx', id: 'c', controls: { mix: 0.5, 10: 1, 9: 2 } })

test('channel ids are equal and ordered by their text', () => {
  const track = new TrackChannelId('t')
  const ids = [
    track,
    new MasterChannelId(),
    new InputChannelId(track),
    new BusChannelId(2),
    new BusChannelId(10),
  ]
  // Text order puts `bus-10` before `bus-2`, because `1` sorts before `2`.
  expect(ids.map(String).sort()).toEqual(['bus-10', 'bus-2', 'input-track-t', 'master', 'track-t'])
  // Built separately, yet equal: both read `input-track-t`.
  expect(new InputChannelId(new TrackChannelId('t')).equals(ids[2])).toBe(true)
})

test("a channel's parameters", () => {
  const track = MixerChannelState.track(new TrackChannelId('t')).copy({ inserts: [chorus] })
  expect(track.allParamPaths().map(({ key }) => key)).toEqual([
    'channelparam.volume',
    'channelparam.pan',
    'channelparam.send0',
    'fxid.c.10',
    'fxid.c.9',
    'fxid.c.mix',
  ])
  expect(track.lookupChannelParamInfo(channelParamPathSend0)).toMatchObject({
    label: 'channel reverb',
    state: { value: -20 },
  })
  // The master is made without sends, so there is no state to describe.
  expect(MixerChannelState.master.lookupChannelParamInfo(channelParamPathSend0)).toBeUndefined()
})

test('an effect keeps its form and refuses one without a name', () => {
  expect(chorus.toJson()).toEqual({ name: 'chorusfx', id: 'c', controls: { mix: 0.5, 10: 1, 9: 2 } })
  // The undefined name appears as null in the message, next to the id that was present.
  expect(() => FxInfo.fromJson({ id: 'c', controls: {} })).toThrow(
    'Map passed to create FX Info was missing id (c) or name (null)',
  )
  expect(() => FxInfo.fromJson({ id: 'c', name: 'n', controls: { mix: '1' } })).toThrow(TypeError)
})

describe('channel settings', () => {
  test('have a stored form with numbers for flags', () => {
    // Pins the key order along with the values, so moving a line in `toJson` breaks this.
    expect(encodeJson(ChannelSettings.empty.toJson())).toBe(
      '{"v":1,"volume":0,"preGain":0,"soloed":0,"muted":0,"pan":0.5,"fxBypassed":0,"fx":[],"sends":[],"hidden_controls":[]}',
    )
    // Only the number 1 sets a flag, hence `true` for `soloed` comes out false. The empty send
    // keeps its place as undefined, and the absent pan is written as null.
    const read = ChannelSettings.fromJson({
      fx: [],
      sends: [{ volume: -6 }, {}],
      soloed: true,
      muted: 1,
      hidden_controls: ['volume', 'pan'],
    })
    expect(read).toMatchObject({ soloed: false, muted: true, sends: [-6, undefined] })
    expect(read.toJson()).toMatchObject({ pan: null, hidden_controls: ['pan', 'volume'] })
  })

  test.each([
    [[-3, 2], [-3]],
    [[], [-20]],
    [[undefined], [-20]],
  ])('reset keeps the effects and the first of the sends %j', (sends, expected) => {
    // The volume of 3 shows that the mix really goes back to its defaults while the chain stays.
    const reset = ChannelSettings.empty.copy({ sends, fx: [chorus], volume: 3 }).reset()
    expect(reset).toMatchObject({ sends: expected, fx: [chorus], volume: 0 })
  })
})

describe('migration of channel settings', () => {
  const migrate = (stored: Json, prefix = 'P') =>
    new ChannelSettingsMigrator(stored, prefix).migrateChannelSettingsOld()

  test('the oldest form is a bare chain', () => {
    // The stored keys come first and the missing flags and sends follow. `fx` keeps its place
    // although it is rebuilt, since overwriting a key doesn't move it.
    expect(encodeJson(migrate('[]'))).toBe(
      '{"v":1,"volume":0,"pan":0.5,"fx":[],"muted":0,"soloed":0,"fxBypassed":0,"sends":[]}',
    )
  })

  test('effects that are gone are replaced; missing ids follow from the place in the new chain', () => {
    const old = [
      { name: 'drumampfx', controls: { room: 0.4 } },
      { name: 'multibandcompressorfx' },
      { name: 'x' },
    ]
    // The first effect becomes two and the second becomes none, so `x` is at place 2 again. Ids
    // are numbered after the replacement, which is why `basicampfx` takes number 1.
    expect(migrate(old)).toMatchObject({
      fx: [
        { name: 'roomfx', controls: { type: 0, level: 0.4 }, id: md5('P-fx-0') },
        { name: 'basicampfx', controls: {}, id: md5('P-fx-1') },
        { name: 'x', controls: {}, id: md5('P-fx-2') },
      ],
    })
  })

  test.each([
    ['keyboardampfx', [{ rate: 4.575, depth: 0 }, { level: 0 }, { drive: -12, presence: 0 }]],
    ['organampfx', [{}, { rate: 0.8 }, { treble: 0, drive: 0 }]],
  ])('%s without controls', (name, controls) => {
    // Missing controls count as 0, so the drive is 0 * 52 - 12 = -12. The number of effects has to
    // match, but only the listed controls are compared.
    expect(migrate([{ name }])).toMatchObject({ fx: controls.map((expected) => ({ controls: expected })) })
  })

  test('a delay keeps its controls under its new name, an effect with an id stays as it is', () => {
    // The id `old` is not carried over: the renamed effect gets only its controls, and then an id
    // from its place.
    const delay = { name: 'pingpongfx', id: 'old', controls: { mix: 1 } }
    // Plain objects inherit a `constructor`, so this name would find a false replacement if the
    // lookup didn't ask for own keys.
    const kept = { name: 'constructor', id: 'kept', controls: {}, more: 1 }
    expect(migrate({ v: 1, fx: [delay, kept] }).fx).toEqual([
      { name: 'stereodelayfx', id: md5('P-fx-0'), controls: { mix: 1 } },
      kept,
    ])
  })

  test.each([
    ['a newer version', { v: 2, fx: [] }, 'Old app version, please reload'],
    ['no chain', { v: 1 }, TypeError],
    ['an effect without a name', { v: 1, fx: [{}] }, 'missing id'],
  ])('refuses %s', (_, stored, error) => {
    // The nameless effect has been given an id by then; it fails for its name, but the message
    // mentions both.
    expect(() => new ChannelSettingsMigrator(stored, 'P').migrateChannelSettings()).toThrow(error)
  })
})

describe('quick controls', () => {
  // The effects share the name `chorusfx` and differ only by id, so a selector by name needs its
  // number to pick one.
  const chain = (...ids: string[]) => ChannelSettings.empty.copy({ fx: ids.map((id) => chorus.copy({ id })) })
  const control = (selector: ParamPath) => new QuickControl({ name: 'n', selector })

  test.each([
    ['chorusfx.1.mix', 'fxid.b.mix'],
    ['chorusfx.2.mix', undefined],
    ['chorusfx.x.mix', undefined],
    ['reverbfx.0.mix', undefined],
    ['fxid.z.mix', 'fxid.z.mix'],
    ['softinstparam.cutoff', 'softinstparam.cutoff'],
  ])('by place find their effect by id: %s', (old, expected) => {
    // Places count from 0 among effects of the same name, so `chorusfx.1` is `b`. A number past
    // the end, a non-number or an unknown name drops the control. `fxid.z` stays although the
    // chain has no such effect, because paths by id aren't looked up here.
    const [found] = migrateQuickControls([control(ParamPath.parse(old))], chain('a', 'b'))
    expect(found?.selector.key).toBe(expected)
  })

  test('follow their effects to new ids', () => {
    const controls = [control(new FxParamPath('b', 'mix')), control(new ChannelParamPath('pan'))]
    // `b` and `d` both stand at place 1, which links them; the pan path names no effect and passes
    // unchanged.
    const followed = migrateQuickControlsForSettings(chain('a', 'b'), chain('c', 'd'), controls)
    expect(followed.map(({ selector }) => selector.key)).toEqual(['fxid.d.mix', 'channelparam.pan'])
    // Chains of lengths 1 and 0 can't be matched by place, so this throws before a control is
    // looked at.
    expect(() => migrateQuickControlsForSettings(chain('a'), chain(), controls)).toThrow()
  })
})
