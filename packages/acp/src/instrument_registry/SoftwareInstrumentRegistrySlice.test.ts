/*
 * Checks the registry through a real store: which engines it has, some defaults and limits, and
 * what becomes of incoming data. Both tests read the same registry and neither changes it; the
 * case of an unknown engine uses a state of its own without definitions.
 */
import { Store } from '@quavella/freedux/Store'
import { Log } from '@quavella/qlogger/Log'
import { Engine } from '@quavella/qproject/instruments/Engine'
import { AnonymousInstrumentData } from '@quavella/qproject/instruments/InstrumentData'
import {
  SampledInstrumentProfile,
  SynthInstrumentProfile,
} from '@quavella/qproject/instruments/InstrumentProfile'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { expect, test, vi } from 'vitest'
import { CommittingHistory } from '../testing/CommittingHistory.ts'
import { SoftwareInstrumentDefinitionsState } from './SoftwareInstrumentDefinitionsState.ts'
import { SoftwareInstrumentRegistrySlice } from './SoftwareInstrumentRegistrySlice.ts'

const store = await Store.fromSlices(
  [new SoftwareInstrumentRegistrySlice()],
  {},
  () => new CommittingHistory(),
)
const registry = store.get(SoftwareInstrumentDefinitionsState)

test('the four engines are there with their parameters at their defaults', () => {
  const sizes = registry.definitions.values.map(({ engine, defaultParams }) => [
    engine.id,
    defaultParams.size,
  ])
  // The sizes count the rows, so a parameter added or removed changes them. For synth78, 8
  // oscillator, 12 LFO, 3 velocity and 16 single rows make 39.
  expect(sizes).toEqual([
    ['bass808', 8],
    ['sampler1', 14],
    ['synth78', 39],
    ['synth84', 34],
  ])
  const synth = registry.get(Engine.synth78)?.defaultParams
  // This is the frequency of Pitch.C2. The limit below is that of Pitch.C4, two octaves up and so
  // four times as high.
  expect(synth?.get('softinstparam.filterfrequency')?.value).toBe(130.8127826502993)
  expect(synth?.get('softinstparam.lfo1rate')?.factory.max).toBe(523.2511306011972)
  expect([...(synth ?? [])].every(([key, { path }]) => path.key === key)).toBe(true)
})

test('synthesizers and engines without definition take new data as it comes, instruments with samples only key maps', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // The data names bass808 in all cases. The profile's engine alone picks the definition.
  const data = new AnonymousInstrumentData({ engine: Engine.bass808, data: '{}' })
  const update = (engine: Engine, state = registry) =>
    state.getUpdatedInstrumentData(
      undefined,
      data,
      new SampledInstrumentProfile({ engine, instrumentId: 'id' }),
    )
  expect(update(Engine.bass808)).toBeUndefined()
  expect(update(Engine.sampler1)).toBeUndefined()
  const none = new SoftwareInstrumentDefinitionsState({ definitions: SortedMap.empty })
  // The very same object has to come back, not an equal copy.
  expect(update(Engine.bass808, none)).toBe(data)
  expect(Log.history.at(-1)).toContain('Unknown instrument engine: Engine(bass808)')
  const synth = new SynthInstrumentProfile({ engine: Engine.synth84 })
  expect(registry.getUpdatedInstrumentData(undefined, data, synth)).toBe(data)
})
