import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import type { Region } from '@quavella/qproject/regions/Region'
import { expect, test } from 'vitest'
import { PeakData } from '../../../../song/peaks/PeakData.ts'
import { notes, recording } from '../../../../testing/studioStore.ts'
import { paintRegion } from './paintRegion.ts'

const peaks = PeakData.create().append([new Float32Array(96_000).fill(0.9)], 0, 48_000)
const [canvasWidth, height] = [80, 60]

/** How far to the right anything shows that a region holds, which begins at the left. */
function endOfContent(region: Region, width: number): number {
  const canvas = new OffscreenCanvas(canvasWidth, height)
  const context = canvas.getContext('2d') as unknown as CanvasRenderingContext2D
  const look = { fill: 'transparent', ink: 'black', content: 1, peaks }
  paintRegion(context, region, { x: 0, y: 0, width, height }, look, [0, canvasWidth])
  const { data } = context.getImageData(0, 0, canvasWidth, height)
  const isInked = (_: unknown, pixel: number) => (data[pixel * 4 + 3] as number) > 0
  const inked = Array.from({ length: canvasWidth * height }, isInked)
  return 1 + Math.max(...inked.map((is, pixel) => (is ? pixel % canvasWidth : -1)))
}

test('what a region holds ends with it, however wide it is', () => {
  const region = notes()
  const last = new Note({ beat: 3.99, length: 0.01, pitch: Pitch.getByName('C4'), velocity: 1 })
  const full = region.copy({ noteData: region.noteData.copy({ blob: NoteBlob.of([last]) }) })
  for (const width of [30, 31, 32, 33]) {
    // Behind it is a gap of one pixel.
    expect(endOfContent(full, width)).toBe(width - 1)
    expect(endOfContent(recording(), width)).toBeLessThan(width)
    expect(endOfContent(recording(), width)).toBeGreaterThan(width - 5)
  }
})
