import type { Project } from '@quavella/qproject/project/Project'
import type { Track } from '@quavella/qproject/tracks/Track'
import { previewTrackId } from '../../../song/loops/previewTrack.ts'

/** In beats. */
export interface CycleRange {
  readonly start: number
  readonly end: number
}

export const rulerHeight = 24
/** The ruler, and a gap below it. */
export const rulerBand = 28
/** Free space below the last track. */
const footer = 68
const rowHeight = 60
/** The selected track below an open editor, and the others there. */
const [keptHeight, leastHeight] = [38, 3]
/** With the gap below it. */
export const foldedRow = leastHeight + 1

/** What changes the heights of rows. Each share runs from 0 to 1. */
export interface RowMotion {
  /** How far an editor is open. */
  readonly editor: number
  readonly isEditorOpen: boolean
  readonly selectedTrackId: string | undefined
  /** How far a loop has been added. */
  readonly addLoop?: number
  /** The selection is going from one track to another below an editor. */
  readonly handover?: { readonly from: string; readonly to: string; readonly share: number } | undefined
}

const between = (from: number, to: number, share: number) => from + (to - from) * share

export function trackHeight(trackId: string, motion: RowMotion): number {
  const { editor, isEditorOpen, selectedTrackId, addLoop = 0, handover } = motion
  if (trackId === handover?.from) return between(keptHeight, leastHeight, handover.share)
  if (trackId === handover?.to) return between(0, keptHeight, handover.share)
  if (isEditorOpen && trackId === selectedTrackId) return between(rowHeight, keptHeight, editor)
  if (trackId === previewTrackId) return 30 * editor + 4 * addLoop
  return between(rowHeight, leastHeight, editor)
}

export interface TrackRow {
  readonly track: Track
  /** In the view, from its upper edge. */
  readonly top: number
  readonly height: number
}

export interface TrackRows {
  readonly rows: readonly TrackRow[]
  readonly contentHeight: number
  /** The upper edge of the ruler: it comes down only with tracks that are pulled down or centred. */
  readonly rulerTop: number
}

export const tracksInOrder = (project: Project): readonly Track[] =>
  project.tracks.values.toSorted((a, b) => a.index - b.index)

/** Lays tracks out below each other; a list that is shorter than the view stands in its middle. */
export function layOutRows(
  tracks: readonly Track[],
  heightOf: (track: Track) => number,
  view: { readonly height: number; readonly offset: number; readonly hasRuler: boolean },
): TrackRows {
  const heights = tracks.map(heightOf)
  const band = view.hasRuler ? rulerBand : 0
  const contentHeight = heights.reduce((sum, height) => sum + height + 1, band + footer)
  const listTop = Math.max(0, (view.height - contentHeight) / 2) + band
  let top = listTop + 0.5 - view.offset
  const rows = tracks.map((track, index) => {
    const row = { track, top, height: heights[index] as number }
    top += row.height + 1
    return row
  })
  return { rows, contentHeight, rulerTop: Math.max(0, listTop - view.offset - rulerBand) }
}
