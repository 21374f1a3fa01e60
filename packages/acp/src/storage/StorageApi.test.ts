/*
 * Covers how storage keys are built, parsed, compared and refused.
 */
import { expect, test } from 'vitest'
import { StorageKey } from './StorageApi.ts'

test('a key is a path with a text form', () => {
  const key = new StorageKey('samples', 'kick.1').addFileExtension('ogg')
  expect(key.segments).toEqual(['samples', 'kick.1.ogg'])
  expect(key.equals(StorageKey.parse('samples/kick.1.ogg'))).toBe(true)
  expect(key.equals(StorageKey.parse('samples/kick.1'))).toBe(false)
})

// The constructor throws, while parse answers undefined. A separator inside one segment is refused
// too, as it would add levels to the path.
test.each([[[]], [['']], [['a', '..', 'b']], [['.']], [['a/../../b']], [['a\\b']]])(
  '%j leads nowhere',
  (segments) => {
    expect(() => new StorageKey(...segments)).toThrow(RangeError)
    expect(StorageKey.parse('a/../b')).toBeUndefined()
  },
)

// As plain text "a-b" would come before "a/b", because "-" sorts before "/"; by segments "a"
// precedes "a-b".
test('keys are ordered by segments', () => {
  const ordered = ['a', 'a/b', 'a/b/c', 'a/c', 'a-b', 'b']
  const keys = ordered.toReversed().map((text) => new StorageKey(...text.split('/')))
  expect(keys.sort((one, other) => one.compareTo(other)).map(String)).toEqual(ordered)
  expect(new StorageKey('a').compareTo(new StorageKey('a'))).toBe(0)
})
