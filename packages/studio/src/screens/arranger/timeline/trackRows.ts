import type { Project } from '@quavella/qproject/project/Project'
import type { Track } from '@quavella/qproject/tracks/Track'

/** In beats. */
export interface CycleRange {
  readonly start: number
  readonly end: number
}

/** In pixels, while no editor is open. */
export const rowHeight = 60
export const rulerHeight = 24

export interface TrackRow {
  readonly track: Track
  /** In the view, from its upper edge. */
  readonly top: number
  readonly height: number
}

export const tracksInOrder = (project: Project): readonly Track[] =>
  project.tracks.values.toSorted((a, b) => a.index - b.index)

/** Muted, or others are heard alone. */
export const isSilent = ({ mixerChannelState: { muted, otherChannelSolo, soloed } }: Track): boolean =>
  muted || (otherChannelSolo && !soloed)
