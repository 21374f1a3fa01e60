/*
 * Paints regions on a small offscreen canvas and reads back how far right their notes or waves
 * reach. One test checks that content stays within its region at several widths; the other feeds
 * in extreme lengths, windows and note counts, which only finish if the work depends on what is in
 * sight.
 */
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import { expect, test } from 'vitest'
import { PeakData } from '../../../../song/peaks/PeakData.ts'
import { notes, recording } from '../../../../testing/studioStore.ts'
import { paintRegion } from './paintRegion.ts'

const peaks = PeakData.create().append([new Float32Array(96_000).fill(0.9)], 0, 48_000)
const [canvasWidth, height] = [80, 60]

/** How far to the right anything shows that a region holds. */
function endOfContent(region: Region, width: number, x = 0): number {
  const canvas = new OffscreenCanvas(canvasWidth, height)
  const context = canvas.getContext('2d') as unknown as CanvasRenderingContext2D
  // With a transparent fill and no outline, the passes themselves leave no alpha to be counted.
  const look = { fill: 'transparent', ink: 'black', content: 1, peaks }
  paintRegion(context, region, { x, y: 0, width, height }, look, [0, canvasWidth])
  const { data } = context.getImageData(0, 0, canvasWidth, height)
  const isInked = (_: unknown, pixel: number) => (data[pixel * 4 + 3] as number) > 0
  const inked = Array.from({ length: canvasWidth * height }, isInked)
  // One past the rightmost inked column, or 0 if nothing is inked.
  return 1 + Math.max(...inked.map((is, pixel) => (is ? pixel % canvasWidth : -1)))
}

/**
 * Starts so late that paintNotes has to pull it back: at width 30 it is held at 28 and ends at 29.
 */
const last = new Note({ beat: 3.99, length: 0.01, pitch: Pitch.getByName('C4'), velocity: 1 })
const withNotes = (region: NoteRegion, played: readonly Note[]) =>
  region.copy({ noteData: region.noteData.copy({ blob: NoteBlob.of(played) }) })

test('what a region holds ends with it, however wide it is', () => {
  const full = withNotes(notes(), [last])
  for (const width of [30, 31, 32, 33]) {
    // Behind it is a gap of one pixel.
    expect(endOfContent(full, width)).toBe(width - 1)
    // Waves are bars of two pixels every four, so the last may stop early: at width 33 it covers
    // 28 to 30.
    expect(endOfContent(recording(), width)).toBeLessThan(width)
    expect(endOfContent(recording(), width)).toBeGreaterThan(width - 5)
  }
})

test('regions that nobody could play are painted in no time', () => {
  const far = { startBeat: -1e7, length: 1e7 }
  // 2.5 million passes of 40 pixels, shifted left so that only the last one lies on the canvas,
  // ending at 40.
  const passes = 1e7 / 4
  expect(
    endOfContent(withNotes(notes({ ...far, dataEndBeat: 4 }), [last]), 40 * passes, 40 - 40 * passes),
  ).toBe(39)
  expect(endOfContent(recording({ ...far, dataEnd: 2 }), 40 * passes, 40 - 40 * passes)).toBeGreaterThan(35)
  // However short the window, a pass gets at least a pixel, so width 60 has 59 passes at most.
  for (const dataEnd of [0, -1, 1e-300]) expect(endOfContent(recording({ dataEnd }), 60)).toBeGreaterThan(55)
  // All share one pitch, so noteLinesOf spreads a single value into Math.min, not 200,000.
  const many = Array.from({ length: 200_000 }, () => last)
  expect(endOfContent(withNotes(notes(), many), 40)).toBe(39)
})
