import type { Project } from '@quavella/qproject/project/Project'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { textScale } from '../../../ui/themes/textScale.ts'
import { typeScale } from '../../../ui/themes/typeScale.ts'

/** In beats. */
export interface CycleRange {
  readonly start: number
  readonly end: number
}

/** In pixels, while no editor is open. */
export const rowHeight = 60
/** A line of text, and what is around it. */
export const rulerHeight = 7 + typeScale.labelMedium.lineHeight * textScale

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

/** What nobody hears shows through. */
export const opacityOf = (region: Region, track: Track): number =>
  isSilent(track) || region.isLost ? 0.5 : 1

/** Repeats are lighter than what they repeat. */
export const opacityOfRepeats = 0.8
