/*
 * Checks when the theme service tells its listeners of a mode, and which modes each of them hears.
 */
import { setTimeout } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { type ThemeMode, ThemeService } from './ThemeService.ts'

test('listeners hear every switch after they came, later in the same turn', async () => {
  const service = new ThemeService()
  const [early, late]: ThemeMode[][] = [[], []]
  // Taken off its service on purpose: it is an arrow function in a field and works without its
  // object.
  const { switchTheme } = service
  service.stream.subscribe((mode) => early?.push(mode))
  switchTheme('dark')
  service.stream.subscribe((mode) => late?.push(mode))
  // The mode has changed at once, but the listener has not been called yet.
  expect([service.mode, early]).toEqual(['dark', []])
  switchTheme('dark')
  await setTimeout()
  // The late listener misses the first switch, since nothing is replayed. Choosing the same mode
  // twice is heard twice.
  expect([early, late]).toEqual([['dark', 'dark'], ['dark']])
})
