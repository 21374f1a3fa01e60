/*
 * Checks that path keys survive parsing, that the first part picks the class, and that equality
 * and order go by the key alone.
 */
import { expect, test } from 'vitest'
import { ChannelParamPath, FxParamPath, ParamPath, SoftwareInstrumentParamPath } from './ParamPath.ts'

test.each([
  ['channelparam.volume', ChannelParamPath, 'volume'],
  ['softinstparam.lfo-rate', SoftwareInstrumentParamPath, 'lfo-rate'],
  ['fxid.7f3a.drywetmix', FxParamPath, 'drywetmix'],
  ['roomfx.0.drywetmix', ParamPath, 'drywetmix'],
  ['volume', ParamPath, 'volume'],
  ['', ParamPath, ''],
])('"%s" is read and written', (key, kind, paramName) => {
  const path = ParamPath.parse(key)
  // Compares the exact class, since `instanceof ParamPath` would also hold for each of the special
  // kinds.
  expect(path.constructor).toBe(kind)
  expect([path.key, path.paramName, path.top]).toEqual([key, paramName, key.split('.')[0]])
  // The right side is a plain `ParamPath`, so this also shows equality across kinds.
  expect(path.equals(new ParamPath(key.split('.')))).toBe(true)
})

test('parts too many are dropped, parts too few refused', () => {
  expect(ParamPath.parse('channelparam.volume.more').key).toBe('channelparam.volume')
  expect(new FxParamPath('7f3a', 'on')).toMatchObject({ key: 'fxid.7f3a.on', fxId: '7f3a' })
  expect(ParamPath.parse('volume').getPartOrEmpty(1)).toBe('')
  // An effect path needs two parts after the first, hence `fxid.7f3a` is still too short.
  for (const key of ['channelparam', 'softinstparam', 'fxid', 'fxid.7f3a']) {
    expect(() => ParamPath.parse(key)).toThrow(RangeError)
  }
})

test('paths order by their keys', () => {
  // `parse` can be passed bare because it does not use `this`.
  const paths = ['fxid.a.on', 'channelparam.volume', 'channelparam.pan'].map(ParamPath.parse)
  expect(paths.sort((a, b) => a.compareTo(b)).join(' ')).toBe(
    'channelparam.pan channelparam.volume fxid.a.on',
  )
})
