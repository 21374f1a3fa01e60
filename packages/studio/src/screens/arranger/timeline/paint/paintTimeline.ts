/*
 * Draws the tracks of the arranger on a canvas from back to front, so that later steps cover
 * earlier ones. `paint` clips to the area of the tracks and hands on the rows in view; among their
 * regions the wholly covered ones are skipped, and the selected ones and the jam wait until the
 * others are done. Places come from the timeline, animated values from the transitions under a
 * name, and the lights are told of glowing boxes during the frame and of its end last.
 * `globalAlpha` is shared by these steps, so the methods here that change it set it back to 1.
 */
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import { clamp } from '@quavella/qutils/numbers'
import { previewTrackId } from '../../../../song/loops/previewTrack.ts'
import { toolSnapResolution } from '../../../../song/workspace/viewport.ts'
import type { ThemeColors } from '../../../../ui/themes/themeColors.ts'
import { getTrackThemeSetByColorIndex } from '../../../../ui/themes/track_colors.ts'
import { regionsOn, type Timeline } from '../Timeline.ts'
import { opacityOf, rulerHeight, type TrackRow } from '../trackRows.ts'
import type { Lights } from './Lights.ts'
import { paintPreviewLane } from './paintPreviewLane.ts'
import { type Box, paintPlainRegion, paintRegion, type RegionLook } from './paintRegion.ts'
import type { Transitions } from './Transitions.ts'

const ink = 'rgb(0 0 0 / 50%)'
/** Narrower regions show nothing of what they hold. */
const minContentWidth = 8
/** How far a tool lifts the selected region. */
const lift = 4
const playheadWidth = 3

/** Paints one frame: lanes, grid, regions and playhead. */
export class TimelinePainter {
  private readonly timeline: Timeline
  private readonly transitions: Transitions
  private readonly lights: Lights
  private readonly context: CanvasRenderingContext2D
  private readonly colors: ThemeColors

  constructor(
    timeline: Timeline,
    transitions: Transitions,
    lights: Lights,
    context: CanvasRenderingContext2D,
    colors: ThemeColors,
  ) {
    this.timeline = timeline
    this.transitions = transitions
    this.lights = lights
    this.context = context
    this.colors = colors
  }

  paint(): void {
    const { timeline, context } = this
    const { rows, end } = timeline.tracks
    // A row that only touches an edge is out: with top -60 and height 60 it ends at 0 and is
    // dropped. Grid and playhead still get all rows, since they reach from the first to the last
    // one even when those are scrolled away.
    const visible = rows.filter(({ top, height }) => top < end && top + height > 0)
    context.save()
    context.beginPath()
    context.rect(0, 0, timeline.width, end)
    context.clip()
    for (const row of visible) this.paintLane(row)
    this.paintGrid(rows)
    this.paintRegions(visible)
    this.paintPlayhead(rows)
    context.restore()
    this.lights.endFrame(end)
  }

  private paintLane({ track, top, height }: TrackRow): void {
    const { context, timeline, colors } = this
    if (track.id === previewTrackId) {
      // Reads `globalAlpha` when it is called, so the light gets the opacity that is in force at
      // that moment.
      const shimmer = (box: Box) =>
        this.lights.shine(track.id, box, context.globalAlpha, colors.base.essentialSubdued)
      paintPreviewLane(context, timeline, colors, { top, height }, shimmer)
    } else if (track.id === timeline.shown.area.selectedTrackId) {
      context.fillStyle = colors.base.backgroundHighlight
      context.fillRect(0, top, timeline.width, height)
    }
  }

  /** From the first track to the last one, but never over the ruler. */
  private extent(rows: readonly TrackRow[]): { from: number; height: number } {
    const [first, last] = [rows[0], rows.at(-1)]
    if (!first || !last) return { from: 0, height: 0 }
    // Scrolled rows may begin above the view. With a ruler of 25, a first top of -35 and a last
    // row that ends at 205, this gives 25 and a height of 180. A last row that ends above `from`
    // gives 0, not a negative height.
    const from = Math.max(this.timeline.hasRuler ? rulerHeight : 0, first.top)
    return { from, height: Math.max(0, last.top + last.height - from) }
  }

  private paintGrid(rows: readonly TrackRow[]): void {
    const { context, timeline, colors } = this
    if (!timeline.hasRuler) return
    const steps = toolSnapResolution(timeline.viewport, timeline.shown.project.tempo)
    const { from, height } = this.extent(rows)
    context.fillStyle = colors.base.backgroundTintedHighlight
    const last = timeline.beatAt(timeline.width)
    // Starts at the line at or just before the left edge, but not before beat 0: with steps of 4
    // and beat 10 at the edge, the first step is 2, which is beat 8. Multiplying anew for each
    // line keeps rounding errors from adding up.
    for (let step = Math.max(0, Math.floor(timeline.beatAt(0) / steps)); step * steps <= last; step++) {
      context.fillRect(timeline.xOf(step * steps) - 0.25, from, 0.5, height)
    }
  }

  private paintPlayhead(rows: readonly TrackRow[]): void {
    const { from, height } = this.extent(rows)
    this.context.fillStyle = this.colors.base.essentialBase
    // The playhead stays in the middle while the timeline moves below it: at a width of 400 it
    // covers 198.5 to 201.5.
    this.context.fillRect((this.timeline.width - playheadWidth) / 2, from, playheadWidth, height)
  }

  /** Those that lie above others come last. */
  private paintRegions(rows: readonly TrackRow[]): void {
    const { area } = this.timeline.shown
    // Painted after all rows, so that a lifted region isn't covered by the row next to it.
    // `unshift` puts the jam below the selected regions, and as its test comes first, a jam that
    // is also selected is painted as a jam.
    const above: (() => void)[] = []
    for (const row of rows) {
      if (row.track.id === previewTrackId) continue
      const others: Region[] = []
      for (const region of regionsOn(row.track)) {
        if (region.id === area.jamRegionId) above.unshift(() => this.paintJam(region, row))
        else if (this.timeline.isSelected(region)) above.push(() => this.paintSelected(region, row))
        else others.push(region)
      }
      for (const region of this.findUncovered(others, row)) this.paintOne(region, row)
    }
    for (const paint of above) paint()
  }

  /** Regions that people add at the same moment may lie on each other. Only what shows is worth its time. */
  private findUncovered(regions: readonly Region[], row: TrackRow): readonly Region[] {
    // One byte for each pixel column, 1 where a region lies. It is made anew for each row, as rows
    // don't cover each other here.
    const covered = new Uint8Array(Math.ceil(this.timeline.width))
    const isUncovered = (region: Region) => {
      const box = this.boxOf(region.startBeat, region.length, row)
      if (!box) return false
      const from = clamp(Math.round(box.x), 0, covered.length - 1)
      // At least one column, so that a region thinner than a pixel can still be seen. A box at -10
      // that is 50 wide gives columns 0 to 39. `subarray` shares its memory with `covered`, so the
      // `fill` below marks the row itself.
      const columns = covered.subarray(from, Math.max(from + 1, Math.round(box.x + box.width)))
      const isSeen = columns.includes(0)
      columns.fill(1)
      return isSeen
    }
    // The filter depends on its order: it must meet the topmost region, the last one, first. Of
    // two regions in the same place the later one stays and the earlier one goes. The second turn
    // brings back the order for painting.
    return regions.toReversed().filter(isUncovered).reverse()
  }

  private boxOf(startBeat: number, length: number, { top, height }: TrackRow): Box | undefined {
    const { timeline } = this
    const x = timeline.xOf(startBeat)
    const width = length * timeline.pixelsPerBeat
    return x > timeline.width || x + width < 0 ? undefined : { x, y: top, width, height }
  }

  /**
   * Returns the box as painted, raised or not, so that `paintSelected` can draw its outline there;
   * undefined when the region is out of view.
   */
  private paintOne(region: Region, row: TrackRow, raised = 0): Box | undefined {
    const box = this.boxOf(region.startBeat, region.length, row)
    if (!box) return undefined
    const { context, timeline } = this
    const { track } = row
    const placed = { ...box, y: box.y - raised }
    const colors = this.colors[getTrackThemeSetByColorIndex(track.predefinedColorIndex) ?? 'base']
    const fill = timeline.isSelected(region) ? colors.backgroundHighlight : colors.backgroundBase
    // Set before the region is painted, and read again below for the light, so both fade together
    // when a track is muted or heard again.
    context.globalAlpha = this.transitions.follow(`heard ${region.id}`, opacityOf(region, track), 400)
    const openness = this.opennessOf(row)
    if (box.width <= minContentWidth || openness === 0) {
      paintPlainRegion(context, placed, fill)
    } else {
      const look = this.lookOf(region, fill)
      const content = look.content * openness
      paintRegion(context, region, placed, { ...look, content }, [0, timeline.width])
      // The light is the counterpart of the content: with opacity 0.5, content 0.25 and openness 1
      // it is 0.375, and it is gone once the content is fully there.
      const light = context.globalAlpha * (1 - look.content) * openness
      if (light > 0) this.lights.shine(region.id, placed, light)
    }
    context.globalAlpha = 1
    return placed
  }

  /** Below an open editor only the selected track shows what it holds. The others fold while it opens. */
  private opennessOf({ track }: TrackRow): number {
    const { isEditorOpen, editor, shown } = this.timeline
    // With the editor at 0.75 the other tracks are at 0.25; at 1 they reach 0, and `paintOne`
    // turns to plain regions.
    return isEditorOpen && track.id !== shown.area.selectedTrackId ? 1 - editor.value : 1
  }

  /** The content fades in when it has come; of what is lost, nothing is to come. */
  private lookOf(region: Region, fill: string): RegionLook {
    const { peaks: known } = this.timeline.shown
    // Without any store of peaks there is nothing to wait for, so the content shows at once and no
    // transition begins.
    if (!known) return { fill, ink, peaks: undefined, content: 1 }
    const peaks = region instanceof AudioRegion ? known.getByDataId(region.audioData.id) : undefined
    const isHere = region instanceof NoteRegion ? region.noteData.isLoaded : peaks !== undefined
    const content = this.transitions.follow(`here ${region.id}`, isHere || region.isLost ? 1 : 0, 200)
    return { fill, ink, peaks, content }
  }

  private paintSelected(region: Region, row: TrackRow): void {
    const { context, colors } = this
    const isLifted = this.timeline.liftsSelection
    // The shadow must come first, or it would lie over the region.
    if (isLifted) this.paintShadow(region, row)
    const box = this.paintOne(region, row, isLifted ? lift : 0)
    if (!box) return
    context.lineWidth = 2
    for (const [inset, color] of [
      [1, colors.base.essentialBase],
      [3, colors.base.backgroundBase],
    ] as const) {
      // Two rings of 2 px side by side: the outer one covers 0 to 2 px from the edge, the inner
      // one 2 to 4. The radius shrinks with the inset, at a height of 60 from 6.5 to 4.5, which
      // keeps the corners parallel. A box 6 px wide has room for the outer ring alone.
      const [width, height] = [box.width - 1 - 2 * inset, box.height - 2 * inset]
      if (width <= 0 || height <= 0) continue
      context.strokeStyle = color
      context.beginPath()
      context.roundRect(box.x + inset, box.y + inset, width, height, Math.max(box.height / 8 - inset, 1))
      context.stroke()
    }
  }

  private paintShadow(region: Region, row: TrackRow): void {
    const box = this.boxOf(region.startBeat, region.length, row)
    if (!box) return
    const { context } = this
    context.save()
    context.shadowColor = 'rgb(0 0 0 / 10%)'
    context.shadowOffsetY = 4
    context.shadowBlur = 4
    // Raised just as `paintOne` raises the region, which then lands exactly on this shape.
    // `restore` keeps the shadow from falling on what is painted next.
    paintPlainRegion(context, { ...box, y: box.y - lift }, this.colors.base.backgroundBase)
    context.restore()
  }

  /** What is being played slides to its new size. */
  private paintJam(region: Region, row: TrackRow): void {
    // The names hold no region id, so there is one slide for the jam, whichever region it is.
    const startBeat = this.transitions.follow('jam start', region.startBeat, 300)
    const length = this.transitions.follow('jam length', region.length, 300)
    const box = this.boxOf(startBeat, length, row)
    if (!box) return
    const { context, colors } = this
    const { backgroundHighlight, essentialSubdued } = colors.base
    // The copy carries the animated place, so that its content is laid out to match the sliding
    // box and not the final one.
    const moved = region.copy({ startBeat, length })
    context.globalAlpha = 0.85
    const look = { fill: backgroundHighlight, ink: essentialSubdued, outline: essentialSubdued, content: 1 }
    paintRegion(context, moved, box, { ...look, peaks: undefined }, [0, this.timeline.width])
    context.globalAlpha = 1
  }
}
