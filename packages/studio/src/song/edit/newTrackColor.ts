import type { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { getColorIndexByTrackType } from '../../ui/themes/track_colors.ts'

/** The colour that a track begins with. */
export const newTrackColor = (type: TrackType): string =>
  Track.getPredefinedColorForIndex(getColorIndexByTrackType(type))
