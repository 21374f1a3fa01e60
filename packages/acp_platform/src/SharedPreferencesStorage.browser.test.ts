/*
 * Checks the storage against the browser's real localStorage, which is cleared after each test.
 */
import { StorageKey } from '@quavella/acp/storage/StorageApi'
import { afterEach, expect, test } from 'vitest'
import { SharedPreferencesStorage } from './SharedPreferencesStorage.ts'

afterEach(() => localStorage.clear())

test('keeps texts under the text forms of their keys', async () => {
  const storage = new SharedPreferencesStorage(localStorage)
  const key = new StorageKey('unsent', '7')
  expect(await storage.read(key)).toBeUndefined()
  // An empty text must stay distinct from a missing one.
  await storage.write(key, '')
  expect(await storage.read(key)).toBe('')
  await storage.write(key, 'Ünïcode 🎵')
  // A foreign name, which listKeys has to skip.
  localStorage.setItem('//of others', '')
  expect(localStorage.getItem('unsent/7')).toBe('Ünïcode 🎵')
  expect(await storage.listKeys()).toEqual([key])
  // A write beyond the quota rejects and leaves the earlier text in place.
  await expect(storage.write(key, 'x'.repeat(20_000_000))).rejects.toThrow('quota')
  expect(await storage.read(key)).toBe('Ünïcode 🎵')
})
