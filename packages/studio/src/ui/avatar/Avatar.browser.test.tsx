/*
 * Compares the fills in the service's drawing with the app's theme colours, set by set and in both
 * brightnesses. A set that is moved, added or recoloured on one side only makes it fail.
 */
import { drawAvatar } from '@quavella/service/accounts/drawAvatar'
import type { User } from '@quavella/service/accounts/User'
import { expect, test } from 'vitest'
import { themeColors } from '../themes/themeColors.ts'
import { avatarThemeSets } from './Avatar.tsx'

test('the service draws everybody in the colours that they have in the app', () => {
  for (const brightness of ['light', 'dark'] as const) {
    const drawn = avatarThemeSets.map((_, index) => {
      // Ids start past the end of the list, so they have to wrap: with nine sets, id 9 belongs to
      // index 0.
      const id = index + avatarThemeSets.length
      const svg = drawAvatar({ id, firstName: 'Ada', lastName: 'Lovelace' } as User)
      return Array.from(svg.matchAll(/fill="(.*?)"/g), ([, color]) => color)
    })
    const shown = avatarThemeSets.map((set) => {
      const { backgroundBase, textBase } = themeColors[brightness][set] as Record<string, string>
      return [backgroundBase, textBase]
    })
    expect(drawn).toEqual(shown)
  }
})
