/*
 * Checks what identifies a parameter's state and how states and list entries print themselves.
 */
import { expect, test } from 'vitest'
import { ParamFactory } from './ParamFactory.ts'
import { ParamInfo } from './ParamInfo.ts'
import { ChannelParamPath } from './ParamPath.ts'
import { ParamState } from './ParamState.ts'

test('equality sees path and value, not the definition', () => {
  const path = new ChannelParamPath('volume')
  const state = new ParamState({ path, factory: new ParamFactory('volume', { min: -20 }), value: -3 })
  // The factories differ in name and range, yet the states must be equal, as only path and value
  // count.
  const same = new ParamState({
    path: new ChannelParamPath('volume'),
    factory: new ParamFactory('other'),
    value: -3,
  })
  expect(state.equals(same)).toBe(true)
  expect(state.equals(state.copy({ value: 0 }))).toBe(false)
  expect(state.equals(state.copy({ path: new ChannelParamPath('pan') }))).toBe(false)
  // The name comes from the last part of the path, not from the factory.
  expect(`${state}`).toBe('volume: -3')
  expect(`${new ParamInfo({ state, label: 'channel volume' })}`).toBe('channelparam.volume')
})
