/*
 * Sends scans of plug-ins through a store and checks which effects the state then knows, followed
 * by the rules for ids and equality. The scans of the first test build on each other, so their
 * order matters.
 */
import { Store } from '@quavella/freedux/Store'
import { equals } from '@quavella/qutils/equals'
import { expect, test } from 'vitest'
import { CommittingHistory } from '../testing/CommittingHistory.ts'
import { FxDefinition, PluginFxDefinition } from './FxDefinition.ts'
import { FxDefinitionsState } from './FxDefinitionsState.ts'
import { FxRegistrySlice, SetPluginFxDefinitionsCommand } from './FxRegistrySlice.ts'

const plugin = (identifier: string, name: string) => PluginFxDefinition.of({ identifier, name })

test('each scan replaces the plug-ins of the one before and leaves the built-in effects', async () => {
  const store = await Store.fromSlices([new FxRegistrySlice()], {}, () => new CommittingHistory())
  const state = () => store.get(FxDefinitionsState)
  const scan = (...plugins: PluginFxDefinition[]) => store.perform(new SetPluginFxDefinitionsCommand(plugins))

  // "delayfx" is the id of a built-in effect, which the plug-in hides, and of the two called "b"
  // the later one wins.
  await scan(plugin('a', 'A'), plugin('delayfx', 'My delay'), plugin('b', 'First'), plugin('b', 'Second'))
  expect(['a', 'b', 'delayfx'].map((id) => state().get(id)?.name)).toEqual(['A', 'Second', 'My delay'])

  // The list is built afresh from the built-in effects, so "Delay" comes back once its namesake is
  // gone.
  await scan(plugin('c', 'C'))
  expect(['a', 'b', 'c', 'delayfx'].map((id) => state().get(id)?.name)).toEqual([
    undefined,
    undefined,
    'C',
    'Delay',
  ])

  await scan()
  expect(equals(state(), FxDefinitionsState.empty)).toBe(true)
})

test('effects are known and equal by their ids', () => {
  const { keys } = FxDefinitionsState.empty.definitions
  expect([keys[0], keys.at(-1)]).toEqual(['acousticguitarampfx', 'w1limiterfx'])
  // A plain object would find its inherited `constructor` here.
  expect(FxDefinitionsState.empty.get('constructor')).toBeUndefined()

  const [a, b] = [plugin('a', 'A'), plugin('b', 'B')]
  // Shares only the id with plug-in "a"; class, name and category don't count.
  const builtIn = new FxDefinition({ id: 'a', name: 'Other', category: 'eq', params: [] })
  expect([a.equals(builtIn), a.equals(b)]).toEqual([true, false])
})
