/*
 * Checks the scale of the timeline, its grid and snapping, and the range of beats in view, mostly
 * at 120 beats per minute, where a second has 2 beats.
 */
import { ITempo } from '@quavella/qtime/ITempo'
import { expect, test } from 'vitest'
import { CompositionAreaState } from './CompositionAreaState.ts'
import {
  gridIntervalInBeats,
  pixelsPerBeat,
  snapBeatToGrid,
  snapIntervalInPixels,
  snapResolution,
  toolSnapResolution,
  visibleBeats,
} from './viewport.ts'

const tempo = new ITempo(120)
const across = (viewportInSeconds: number, viewportInPixels: number) =>
  CompositionAreaState.empty.copy({ viewportInSeconds, viewportInPixels })

// In the second row 10 seconds are 20 beats, so 400 pixels give 20 each. A grid step needs 32
// pixels, or 1.6 beats, and the next power of two is 2. Tools take half of that, and a rest of
// 0.25 beats is 5 pixels.
test.each([
  { seconds: 10, pixels: 100, beat: 5, grid: 8, tool: 4, rest: 0.25, restPixels: 1.25 },
  { seconds: 10, pixels: 400, beat: 20, grid: 2, tool: 1, rest: 0.25, restPixels: 5 },
  { seconds: 10, pixels: 1280, beat: 64, grid: 0.5, tool: 0.25, rest: 0.125, restPixels: 8 },
  { seconds: 10, pixels: 640, beat: 32, grid: 1, tool: 0.5, rest: 0.125, restPixels: 4 },
  { seconds: 0.1, pixels: 400, beat: 2000, grid: 1 / 32, tool: 1 / 64, rest: 0.125, restPixels: 250 },
  { seconds: 200, pixels: 400, beat: 1, grid: 32, tool: 16, rest: 0.25, restPixels: 0.25 },
])('$seconds s across $pixels px', ({ seconds, pixels, beat, grid, tool, rest, restPixels }) => {
  const area = across(seconds, pixels)
  // A pickup moves the song, it doesn't stretch it.
  for (const played of [tempo, new ITempo(120, -4)]) {
    expect(pixelsPerBeat(area, played)).toBeCloseTo(beat)
    expect(gridIntervalInBeats(area, played)).toBe(grid)
    expect(toolSnapResolution(area, played)).toBe(tool)
    expect(snapResolution(area, played)).toBe(rest)
    expect(snapIntervalInPixels(area, played)).toBeCloseTo(restPixels)
  }
})

test('beats snap to the nearest step, halves away from zero', () => {
  const snap = (beat: number) => snapBeatToGrid(across(10, 400), tempo, beat)
  // The tool step is 1 beat here. The last result must be plain 0, as `toEqual` tells it from -0.
  expect([2.5, -2.5, 2.49, -0.2].map(snap)).toEqual([3, -3, 2, 0])
})

test('what is visible begins with the song', () => {
  // Five seconds to each side of 2 would begin at -3, which is cut to 0. The end at 7 seconds is
  // beat 14.
  expect(visibleBeats(across(10, 400), tempo, 2)).toEqual({ start: 0, end: 14 })
  // The view runs from 3 to 13 seconds, beats 6 to 26, and the pickup shifts both by -1.
  expect(visibleBeats(across(10, 400), new ITempo(120, -1), 8)).toEqual({ start: 5, end: 25 })
})
