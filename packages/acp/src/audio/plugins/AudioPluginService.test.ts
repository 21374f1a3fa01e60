/*
 * Follows plug-ins from scan events into the catalogue, the effect registry and the device's
 * storage. The tests push events into the engine's stream by hand and read the results from the
 * store and from a storage kept in memory. Results that arrive asynchronously are polled for.
 */
import { Project } from '@quavella/qproject/project/Project'
import { expect, test } from 'vitest'
import { FxDefinitionsState } from '../../fx_registry/FxDefinitionsState.ts'
import { createAudioStore } from '../../testing/audioStore.ts'
import { MemoryStorage } from '../../testing/MemoryStorage.ts'
import { PluginDescription } from '../state/PluginDescription.ts'
import type { PluginScanEvent } from '../state/PluginScanEvent.ts'
import { PluginScanState, StartPluginScan } from './PluginScanState.ts'

const plugin = (identifier: string, fields: Partial<PluginDescription> = {}) =>
  new PluginDescription({
    name: identifier.toUpperCase(),
    format: 'VST3',
    identifier,
    isInstrument: false,
    numInputChannels: 2,
    numOutputChannels: 2,
    uniqueId: 7,
    lastFileModTime: 12,
    ...fields,
  })

/**
 * Handing over the storage of an earlier call acts as a restart: a new store finds what the old
 * one wrote.
 */
async function open(storage = new MemoryStorage()) {
  const { store, api } = await createAudioStore(Project.empty, { storage })
  return {
    store,
    storage,
    state: () => store.get(PluginScanState),
    send: (...events: PluginScanEvent[]) => {
      for (const event of events) api.pluginScanEventStream.next(event)
    },
  }
}

test('a scan fills the catalogue and offers the effects', async () => {
  const { store, storage, state, send } = await open()
  await store.perform(new StartPluginScan())
  expect(state()).toMatchObject({ status: 'Scanning', scanCount: 1, progress: 0 })
  // Starting a scan changes the status but not the list of plug-ins, so nothing is written.
  expect(storage.texts.size).toBe(0)

  // The second "a" replaces the first and moves to the end, and "gone" is removed again, which
  // leaves b, c, a.
  const found = [
    plugin('a'),
    plugin('b', { category: 'Generator' }),
    plugin('c', { isInstrument: true }),
    plugin('gone'),
    plugin('a', { version: '2' }),
  ]
  send(
    ...found.map((description) => ({ type: 'PluginDiscovered', plugin: description }) as const),
    { type: 'PluginRemoved', identifier: 'gone' },
    { type: 'PluginScanProgress', progress: 1.7 },
    { type: 'PluginScanComplete', failedFiles: ['broken.vst3'] },
  )
  const definitions = () => store.get(FxDefinitionsState)
  // The registry is filled as the last step of handling the end of a scan, so once "A" shows up
  // the earlier events have been handled as well.
  await expect.poll(() => definitions().get('a')?.name).toBe('A')
  expect(state().plugins.map(({ identifier }) => identifier)).toEqual(['b', 'c', 'a'])
  // The reported progress of 1.7 is capped at 1.
  expect(state()).toMatchObject({ status: 'Idle', progress: 1, failedFiles: ['broken.vst3'] })
  // The generator and the instrument stay in the catalogue but are not offered as effects.
  expect([definitions().get('b'), definitions().get('c')]).toEqual([undefined, undefined])

  const again = await open(storage)
  expect(again.state().plugins).toEqual(state().plugins)
})

// JSON.stringify leaves out undefined fields, so the second text is valid JSON whose entry lacks
// its identifier.
test.each([
  ['no JSON', 'oops'],
  ['a plug-in without identifier', JSON.stringify([{ ...plugin('a').toJson(), identifier: undefined }])],
])('a kept catalogue with %s counts as empty until the next change', async (_, text) => {
  const storage = new MemoryStorage()
  storage.texts.set('audio_plugins', text)
  const { state, send } = await open(storage)
  // Loading must not overwrite a text it can't read; the first plug-in found afterwards replaces
  // it.
  expect([state().plugins, storage.texts.get('audio_plugins')]).toEqual([[], text])
  send({ type: 'PluginDiscovered', plugin: plugin('b') })
  await expect.poll(() => storage.texts.get('audio_plugins')).toBe(JSON.stringify([plugin('b').toJson()]))
})
