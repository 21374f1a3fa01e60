/*
 * Checks when ThemeService tells its listeners of a switch and what a later service reads back,
 * with a Map in place of the browser's storage.
 */
import { setTimeout } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { type ThemeMode, ThemeService } from './ThemeService.ts'

test('listeners hear every switch after they came, later in the same turn, and the next visit knows the last one', async () => {
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
  })
  const service = new ThemeService()
  const [early, late]: ThemeMode[][] = [[], []]
  // Works apart from its object, because it is an arrow function that keeps `this`.
  const { switchTheme } = service
  service.stream.subscribe((mode) => early?.push(mode))
  switchTheme('dark')
  service.stream.subscribe((mode) => late?.push(mode))
  // The mode changes at once, but listeners are called only after the running code has ended.
  expect([service.mode, early]).toEqual(['dark', []])
  switchTheme('dark')
  await setTimeout()
  // The second 'dark' arrives though nothing changed. `late` lacks the first one, as a Subject
  // repeats nothing for those who come after.
  expect([early, late]).toEqual([['dark', 'dark'], ['dark']])
  expect(new ThemeService().mode).toBe('dark')
  kept.clear()
  // With nothing stored, the mode falls back to 'system'.
  expect(new ThemeService().mode).toBe('system')
})
