import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import type { RegionRef } from '@quavella/acp/project_management/editing'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { type Command, empty, pure } from '@quavella/freedux/Command'
import type { RootState } from '@quavella/freedux/RootState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { t } from '../../../i18n/strings.ts'
import { whoDid } from '../../../song/collaboration/whoDid.ts'
import { selectionClick } from '../../../ui/gestures/haptics.ts'
import { AnimationValue } from '../../../ui/motion/AnimationValue.ts'
import { easeInOutQuad } from '../../../ui/motion/curves.ts'
import type { SnackBarService } from '../../../ui/snack_bar/SnackBarService.tsx'
import type { RegionTool } from '../timeline/TimelineActions.ts'
import type { Playhead } from './Playhead.ts'
import { liesLike, regionEdits, unlessIdleOrCovering } from './regionEdits.ts'
import type { SheetTool } from './SheetTools.ts'

interface Parts {
  readonly store: BaseStore
  readonly playhead: Playhead
  readonly snackBarService: Pick<SnackBarService, 'showSnackBar'>
  /** Puts the tool away. */
  readonly close: () => void
}

const glideDuration = 150

/**
 * Lets an edge of a region follow the playhead while the timeline scrolls. Nothing of it stays until the tool
 * ends, and then all of it is one edit. When somebody else moves the region meanwhile, the tool ends without one: what
 * lies between the two places is none of its business.
 */
export class RegionScrollTool implements SheetTool {
  private readonly parts: Parts
  private readonly tool: RegionTool
  private readonly place: RegionRef
  private shownBeat: number | undefined
  private readonly glide = new AnimationValue({ expandDuration: glideDuration })
  private stopGliding = () => {}
  private isOver = false
  private readonly start: RootState
  /** The track as the tool found it. */
  private found: Track | undefined

  constructor(parts: Parts, tool: RegionTool, place: RegionRef) {
    this.parts = parts
    this.tool = tool
    this.place = place
    this.start = parts.store.rootStateStream.value
    // In its turn: the tool before this one may only now leave what it has done.
    const look = new GetProject().bind((project) => {
      this.found = project.getTrack(place.trackId)
      return empty
    })
    void parts.store.perform(look)
  }

  async open(): Promise<void> {
    const region = this.shownRegion
    if (!region) return
    if (this.tool === 'moveTool') await this.glideTo(this.edgeOf(region), this.parts.playhead.seconds)
    this.follow()
  }

  /** Once for each step of the grid, however often the timeline reports. */
  follow(): void {
    const { playhead } = this.parts
    const { beat } = playhead
    if (this.isOver || beat === this.shownBeat) return
    if (playhead.snaps && this.shownBeat !== undefined) selectionClick()
    this.shownBeat = beat
    void this.preview(playhead.seconds, this.minLengthBeats)
  }

  async commit(): Promise<void> {
    this.halt()
    const { undoName, edit } = regionEdits[this.tool]
    const options = { clearsSpace: true, minLengthBeats: this.minLengthBeats }
    const command = edit(this.place, this.parts.playhead.seconds, options)
    const wanted = this.whileInPlace((found) => unlessIdleOrCovering(this.place, found, command))
    if (!(await this.parts.store.perform(wanted, 'persist', undoName()))) await this.tellOfChange()
  }

  /** The region glides back to where it was. */
  async cancel(): Promise<void> {
    this.halt()
    const shown = this.shownRegion
    const committed = await this.parts.store.perform(this.committed)
    if (shown && committed) await this.glideTo(this.edgeOf(shown), this.edgeOf(committed))
  }

  /** Without what is only previewed. */
  private get committed(): Command<Region | undefined> {
    const { trackId, regionId } = this.place
    return new GetProject().map((project) => project.getTrack(trackId)?.getRegion(regionId))
  }

  /** Whoever has lost the whole region hears of that elsewhere. */
  private async tellOfChange(): Promise<void> {
    const { shownRegion, start, place, parts } = this
    if (!shownRegion) return
    const isHere = (edit: object) => {
      const { trackId, regionId } = edit as Partial<RegionRef>
      return trackId === place.trackId || regionId === place.regionId
    }
    const person = whoDid(isHere, start, parts.store.rootStateStream.value)
    await parts.snackBarService.showSnackBar(t.collaborator.changedRegion({ person }), { duration: 3000 })
  }

  /** Yields false, and leaves the region alone, unless that lies where the tool found it. */
  private whileInPlace(edit: (found: Track) => Command<boolean>): Command<boolean> {
    return this.committed.bind((region) => {
      const { found } = this
      const before = found?.getRegion(this.place.regionId)
      return found && region && before && liesLike(region, before) ? edit(found) : pure(false)
    })
  }

  private get shownRegion(): Region | undefined {
    const { project } = this.parts.store.get(ProjectState)
    return project.getTrack(this.place.trackId)?.getRegion(this.place.regionId)
  }

  private edgeOf(region: Region): number {
    return region.tempo.beatToPosition(regionEdits[this.tool].edgeOf(region))
  }

  /** One step of the grid, unless the region is shorter: opening the tool must not change it. */
  private get minLengthBeats(): number | undefined {
    const { playhead } = this.parts
    if (!playhead.snaps) return undefined
    return Math.min(playhead.step, this.shownRegion?.dataLength ?? playhead.step)
  }

  private halt(): void {
    this.isOver = true
    this.stopGliding()
  }

  private async preview(seconds: number, minLengthBeats?: number): Promise<void> {
    const edit = regionEdits[this.tool].edit(this.place, seconds, { minLengthBeats })
    const isInPlace = await this.parts.store.perform(this.whileInPlace(() => edit.replace(true)))
    if (isInPlace || this.isOver) return
    this.halt()
    this.parts.close()
  }

  private async glideTo(from: number, to: number): Promise<void> {
    this.glide.set(0)
    const stop = this.glide.onTick((share) => void this.preview(from + (to - from) * share))
    this.stopGliding = stop
    await this.glide.forwardTo(1, easeInOutQuad)
    stop()
  }
}
