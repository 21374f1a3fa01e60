/*
 * Runs paintRuler from extremely slow to extremely fast tempos and at several zooms, and checks
 * through `xOf` that the marks stay few yet reach the right edge.
 */
import { ITempo } from '@quavella/qtime/ITempo'
import { expect, test } from 'vitest'
import {
  gridIntervalInBeats,
  pixelsPerBeat,
  toolSnapResolution,
} from '../../../../song/workspace/viewport.ts'
import { themeColors } from '../../../../ui/themes/themeColors.ts'
import { paintRuler } from './paintRuler.ts'

test.each([0.002, 30, 300, 1e6])('at %f beats a minute, only what is in sight has marks', (bpm) => {
  const tempo = new ITempo(bpm)
  for (const viewportInSeconds of [0.1, 10, 200]) {
    const viewport = { viewportInSeconds, viewportInPixels: 400 }
    const width = pixelsPerBeat(viewport, tempo)
    const places: number[] = []
    const look = {
      tempo,
      grid: gridIntervalInBeats(viewport, tempo),
      steps: toolSnapResolution(viewport, tempo),
      firstBeat: 0,
      lastBeat: 400 / width,
      // Without a cycle, paintRuler calls this once per mark, so `places` lists the marks from
      // left to right.
      xOf: (beat: number) => {
        places.push(beat * width)
        return beat * width
      },
      cycle: undefined,
      grabBars: undefined,
    }
    const context = new OffscreenCanvas(400, 30).getContext('2d') as unknown as CanvasRenderingContext2D
    paintRuler(context, 400, themeColors.light, look)
    // Steps of 16 pixels give 27 marks: 0 to 25 across the 400 pixels and one beyond.
    expect(places.length).toBeLessThanOrEqual(27)
    expect(places.at(-1)).toBeGreaterThan(368)
  }
})
