/*
 * Checks the way from a track type to its colour index, and from an index through its theme set to
 * a colour.
 */
import { TrackType } from '@quavella/qproject/TrackType'
import { expect, test } from 'vitest'
import { getColorIndexByTrackType, getTrackColorByColorIndex } from './track_colors.ts'

test.each([
  [TrackType.vocals, '#5e49ff'],
  [TrackType.loop, '#5e49ff'],
  [TrackType.drums, '#54c0f6'],
  [TrackType.sampler, '#58c5aa'],
  [TrackType.drummer, '#9a5fff'],
])('a new track of type $name has a colour of its own', (type, color) => {
  expect(getTrackColorByColorIndex('dark', getColorIndexByTrackType(type))).toBe(color)
})

// There are ten theme sets, so 12 and -1 find none, just like undefined, and all three fall back
// to the base set.
test.each([
  [undefined, 'backgroundBase', '#f2f2f4'],
  [12, 'backgroundBase', '#f2f2f4'],
  [-1, 'backgroundBase', '#f2f2f4'],
  [6, 'textBase', '#000000'],
  [1, 'textBase', '#ffffff'],
] as const)('colour %s, token %s', (index, token, color) => {
  expect(getTrackColorByColorIndex('light', index, token)).toBe(color)
})
