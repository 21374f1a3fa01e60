import type { ITempo } from '@quavella/qtime/ITempo'
import type { CompositionAreaState } from './CompositionAreaState.ts'

/** How wide the timeline is, in both measures. */
export type Viewport = Pick<CompositionAreaState, 'viewportInSeconds' | 'viewportInPixels'>

const leastGridInPixels = 32

export const pixelsPerBeat = ({ viewportInSeconds, viewportInPixels }: Viewport, tempo: ITempo): number =>
  viewportInPixels / (viewportInSeconds * tempo.beatsPerSecond)

/** The least power of two of beats that is at least 32 pixels wide. There are grid lines halfway, too. */
export const gridIntervalInBeats = (viewport: Viewport, tempo: ITempo): number =>
  2 ** Math.ceil(Math.log2(leastGridInPixels / pixelsPerBeat(viewport, tempo)))

/** Where scrolling comes to rest. */
export const snapResolution = (viewport: Viewport, tempo: ITempo): number =>
  gridIntervalInBeats(viewport, tempo) > 1 ? 0.25 : 0.125

export const snapIntervalInPixels = (viewport: Viewport, tempo: ITempo): number =>
  pixelsPerBeat(viewport, tempo) * snapResolution(viewport, tempo)

/** The steps of the tools, which are those of the grid lines. */
export const toolSnapResolution = (viewport: Viewport, tempo: ITempo): number =>
  gridIntervalInBeats(viewport, tempo) / 2

export function snapBeatToGrid(viewport: Viewport, tempo: ITempo, beat: number): number {
  const steps = beat / toolSnapResolution(viewport, tempo)
  return Math.sign(steps) * Math.round(Math.abs(steps)) * toolSnapResolution(viewport, tempo) + 0
}

/** From edge to edge of the timeline when its middle is at `seconds`. */
export function visibleBeats({ viewportInSeconds }: Viewport, tempo: ITempo, seconds: number) {
  const half = viewportInSeconds / 2
  return {
    start: tempo.positionToBeat(Math.max(0, seconds - half)),
    end: tempo.positionToBeat(seconds + half),
  }
}
