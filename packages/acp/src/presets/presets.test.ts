import { Origins } from '@quavella/qapirequest/Origins'
import { parsePatchText } from '@quavella/qproject/instruments/InstrumentProfile'
import { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { Preset1 } from '@quavella/qv_api_client/catalogues/Preset1'
import { expect, test, vi } from 'vitest'
import type { Views } from '../catalogues/Views.ts'
import { AddTrack } from '../project_management/commands/AddTrack.ts'
import { createProjectStore } from '../testing/projectStore.ts'
import { toPreset, toPreset1 } from './PresetConverter.ts'
import { PresetsState } from './PresetsState.ts'

Origins.web = 'http://localhost:4400'
const keys = {
  id: 'keyboard1',
  name: 'Keys/Pianos/Grand',
  statusString: 'published',
  engine: 'sampler1',
  sampledInstrumentId: 'studio-grand',
  engineParams: { gain: 3 },
  channelParams: { v: 1, volume: -2, pan: 0.5, fx: [{ name: 'basicampfx', controls: { bass: 0.4 } }] },
  quickControls: [{ name: 'Bass', selector: 'basicampfx.0.bass' }],
}
const read = (changes: object = {}) => toPreset(Preset1.fromJson({ ...keys, ...changes }))

test.each([
  ['Keys/Pianos/Grand', 'published', 'Grand', 'Keys/Pianos', false],
  ['Keys/Pianos/Grand [featured]', 'published', 'Grand', 'Keys/Pianos', true],
  ['Keys/Pianos/Grand [featured]', 'private', 'Grand [featured]', 'Keys/Pianos', false],
  ['Mine/Grand', 'private', 'Mine/Grand', '', false],
])('%s, %s, is named %s', (name, statusString, displayName, category, isFeatured) => {
  const preset = read({ name, statusString })
  expect(preset).toMatchObject({ displayName, meta: { category, isFeatured, isNew: false } })
  expect(preset && toPreset1(preset)).toMatchObject({ name, statusString })
})

test.each([
  ['sampler1', 'http://localhost:4400/user-assets/si/v2/studio-grand/.s1'],
  ['bass808', 'http://localhost:4400/user-assets/si/v2/studio-grand/.808'],
  ['synth84', 'keyboard1.s84'],
  [null, undefined],
])('%s plays %s, also for those who read it from the song', (engine, patchText) => {
  const { profile } = read({ engine }) ?? {}
  expect(profile?.patchText).toBe(patchText)
  expect(parsePatchText(patchText ?? '')).toEqual(profile)
})

test('effects without an id have the same one each time, and quick controls find them', () => {
  const { channelSettings, quickControls } = read() ?? Preset.empty
  expect(channelSettings.fx.map(({ id }) => id)).toEqual(['566f61e296c2787a671f28f5fe155d1b'])
  expect(quickControls.map(({ selector }) => selector.key)).toEqual([
    'fxid.566f61e296c2787a671f28f5fe155d1b.bass',
  ])
})

test('what has no name is no preset', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  expect(read({ name: '' })).toBeUndefined()
  expect(read({ id: '' })).toBeUndefined()
})

test('a track can start from its default preset, and become one', async () => {
  expect(() => PresetsState.empty.getDefaultForTrackType(TrackType.keyboard)).toThrow('public list')
  const grand = read() as Preset
  const state = new PresetsState({ views: PresetsState.empty.views.add('public', [grand]) })
  expect(state.getDefaultForTrackType(TrackType.keyboard)).toBe(grand)
  expect(state.getDefaultForTrackType(TrackType.drums)).toBeUndefined()
  expect(state.getDefaultForTrackType(TrackType.sampler)).toMatchObject({
    displayName: '',
    meta: { category: 'Sampler/Keys' },
  })
  expect(() => state.getDefaultForTrackType(TrackType.video)).toThrow('bad track type Video')

  const store = await createProjectStore()
  const track = await store.perform(new AddTrack('Piano', grand, TrackType.keyboard))
  const made = state.createPresetFromTrack(track)
  expect(made).toMatchObject({ id: 'keyboard1', displayName: 'Grand', meta: grand.meta })
  expect(made.siParams.get('gain')).toBe(3)
  expect(made.channelSettings).toMatchObject({ volume: 0, fx: [{ name: 'basicampfx' }] })
})

test.each([
  [TrackType.keyboard, undefined],
  [TrackType.sampler, { category: 'Sampler/Keys' }],
  [TrackType.video, undefined],
])('a $name track becomes a preset also without the catalogue', (type, meta) => {
  const made = PresetsState.empty.createPresetFromTrack(new Track({ id: 't', type }))
  if (meta) expect(made.meta).toMatchObject(meta)
  else expect(made.meta).toBeUndefined()
})

test('of presets with one id the pending one counts, then the public, then the own', () => {
  const [mine, all, pending] = ['Mine', 'All', 'Pending'].map(
    (displayName) => read()?.copy({ displayName }) as Preset,
  )
  const views = PresetsState.empty.views.add('user', [mine as Preset]).add('public', [all as Preset])
  const name = (state: Views<Preset>) => state.entries.get('keyboard1')?.displayName
  expect(name(views)).toBe('All')
  expect(name(views.add('pending', [pending as Preset]))).toBe('Pending')
  expect(name(views.clear('public'))).toBe('Mine')
  expect(name(views.remove('keyboard1'))).toBeUndefined()
})
