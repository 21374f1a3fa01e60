/*
 * Paints the lane of the loop preview, steered by two values of the timeline: `editor` opens the
 * lane and fades it in, while `added` shrinks the outlined region and lets a bar in the track's
 * colour grow above it. The preview's region and track are looked up in the shown project on each
 * call; without the region, only the lane's background appears.
 */
import { regionFillsCycle } from '../../../../song/loops/loop_cycle_fill.ts'
import { previewRegionId, previewTrackId } from '../../../../song/loops/previewTrack.ts'
import type { ThemeColors } from '../../../../ui/themes/themeColors.ts'
import { getTrackThemeSetByColorIndex } from '../../../../ui/themes/track_colors.ts'
import type { Timeline } from '../Timeline.ts'
import type { CycleRange } from '../trackRows.ts'
import type { Box } from './paintRegion.ts'

interface Lane {
  readonly top: number
  readonly height: number
}

/** A loop that lasts as long as the cycle plays there; any other one in the stretch that the playhead is in. */
function placeOfPreview(timeline: Timeline): CycleRange | undefined {
  const { project, cycle } = timeline.shown
  const region = project.getTrack(previewTrackId)?.getRegion(previewRegionId)
  if (!region) return undefined
  const { startBeat, endBeat, dataLength } = region
  if (regionFillsCycle(region, cycle)) return { start: startBeat, end: endBeat }
  const playhead = project.tempo.positionToBeat(timeline.seconds)
  // Whole lengths of the loop before the playhead: with 4 beats of data and the playhead at 9.5,
  // the stretch is 8 to 12.
  const start = dataLength * Math.trunc(playhead / dataLength)
  return { start, end: start + dataLength }
}

/** Shows where the loop that is being heard would lie, and lets it become a track. */
export function paintPreviewLane(
  context: CanvasRenderingContext2D,
  timeline: Timeline,
  colors: ThemeColors,
  { top, height }: Lane,
  shimmer: (box: Box) => void,
): void {
  const added = timeline.addLoop.value
  const editor = timeline.editor.value
  const bar = 3 * added
  const lane = 30 * editor
  context.fillStyle = colors.base.backgroundHighlight
  context.globalAlpha = editor
  // The bar takes its height from the lane, and a row lower than the bar leaves nothing to fill.
  context.fillRect(0, top + bar, timeline.width, Math.max(0, Math.min(lane, height - bar)))
  context.globalAlpha = 1
  const place = placeOfPreview(timeline)
  if (!place) return
  const [left, right] = [timeline.xOf(place.start), timeline.xOf(place.end)]
  const track = timeline.shown.project.getTrack(previewTrackId)
  context.fillStyle =
    colors[getTrackThemeSetByColorIndex(track?.predefinedColorIndex) ?? 'base'].backgroundBase
  context.fillRect(left, top, right - left, bar)
  // With `editor` at 1 this goes from 28 pixels through 13, when `added` is 0.5, to -2. It has to
  // stop above zero, as roundRect throws on a negative radius.
  const outline = lane * (1 - added) - 2
  if (outline <= 0) return
  context.globalAlpha = editor * (1 - added)
  context.strokeStyle = colors.base.essentialSubdued
  context.lineWidth = 1
  context.beginPath()
  context.roundRect(left + 0.5, top + bar + 1, right - left - 1, outline, outline / 4)
  context.stroke()
  // Called before the alpha is reset, so whatever it paints on this context fades with the
  // outline.
  shimmer({ x: left, y: top + bar + 1, width: right - left, height: outline })
  context.globalAlpha = 1
}
