import type { Project } from '@quavella/qproject/project/Project'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { Listeners } from '@quavella/qutils/Listeners'
import { clamp } from '@quavella/qutils/numbers'
import { previewTrackId } from '../../../song/loops/previewTrack.ts'
import type { PeakDataState } from '../../../song/peaks/PeakDataState.ts'
import type { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { type StudioEditor, type StudioSheet, traitsOf } from '../../../song/workspace/StudioState.ts'
import { AnimationValue } from '../../../ui/motion/AnimationValue.ts'
import { easeInOutQuad, easeOutQuad } from '../../../ui/motion/curves.ts'
import { Scroller } from '../../../ui/scrolling/Scroller.ts'
import { topHeightOf } from '../../../ui/split_view/splitHeights.ts'
import type { CycleRange } from './trackRows.ts'
import {
  foldedRow,
  layOutRows,
  rulerBand,
  rulerHeight,
  type TrackRow,
  type TrackRows,
  trackHeight,
  tracksInOrder,
} from './trackRows.ts'

/** Three hours. */
const endInSeconds = 10_800
/** The transport's buttons above the lower edge, and a gap. */
const buttonBand = 60
/** Milliseconds in which a jam goes over to another track. */
const handoverDuration = 300

export interface TimelineContent {
  readonly project: Project
  readonly area: CompositionAreaState
  /** The editor on top, if any is open. */
  readonly topEditor: StudioEditor | undefined
  readonly openSheet: StudioSheet | undefined
  readonly cycle: CycleRange | undefined
  /** None where only the places of regions show: what they hold is not on its way. */
  readonly peaks: PeakDataState | undefined
}

interface Parts {
  /** How far an editor is open. */
  readonly editor: AnimationValue
  readonly addLoop: AnimationValue
  /** In pixels: the time under the playhead. */
  readonly horizontal: Scroller
  readonly vertical: Scroller
  readonly hasRuler: boolean
}

/**
 * What the timeline shows, and where: time runs from left to right below a playhead that stands in the middle,
 * tracks lie below each other. Painters and what lies above them ask here in each frame.
 */
export class Timeline implements Parts {
  readonly editor: AnimationValue
  readonly addLoop: AnimationValue
  readonly horizontal: Scroller
  readonly vertical: Scroller
  readonly hasRuler: boolean
  /** Something has moved or is another: paint anew. */
  readonly changes = new Listeners()
  width = 0
  height = 0
  private content: TimelineContent
  private tracks: readonly Track[] = []
  /** In seconds, where the song stands while nothing is laid out yet. */
  private firstTime = 0
  private handover: { from: string; to: string } | undefined
  private readonly handing = new AnimationValue({ expandDuration: handoverDuration })

  constructor(content: TimelineContent, parts: Partial<Parts> = {}) {
    this.editor = parts.editor ?? new AnimationValue()
    this.addLoop = parts.addLoop ?? new AnimationValue()
    this.horizontal = parts.horizontal ?? new Scroller()
    this.vertical = parts.vertical ?? new Scroller()
    this.hasRuler = parts.hasRuler ?? true
    this.content = content
    this.tracks = tracksInOrder(content.project)
  }

  get shown(): TimelineContent {
    return this.content
  }

  /** Keeps the time under the playhead, also in another zoom. */
  show(content: TimelineContent): void {
    const names = Object.keys(content) as (keyof TimelineContent)[]
    if (names.every((name) => content[name] === this.content[name])) return
    const { project, area } = this.content
    this.content = content
    if (content.project !== project) this.tracks = tracksInOrder(content.project)
    if (content.area.viewportInSeconds !== area.viewportInSeconds) {
      this.keepTime(area.viewportInSeconds, this.width)
    }
    const [from, to] = [area.selectedTrackId, content.area.selectedTrackId]
    if (content.topEditor === 'jam' && from !== undefined && to !== undefined && from !== to) {
      void this.handOver(from, to)
    }
    this.fitRows()
    this.changes.call()
  }

  resize(width: number, height: number): void {
    const before = this.width
    const wasInSight = Math.abs(this.wayToSelection) < 1
    this.width = width
    this.height = height
    if (before > 0) this.keepTime(this.content.area.viewportInSeconds, before)
    else {
      this.fitTime()
      this.showTime(this.firstTime)
    }
    this.fitRows()
    if (wasInSight) this.showSelection()
    this.changes.call()
  }

  /** Brings a time of the song under the playhead. */
  showTime(seconds: number): void {
    if (this.width === 0) this.firstTime = seconds
    else this.horizontal.jumpTo(seconds * this.pixelsPerSecond)
  }

  /** Listens to all that moves by itself. Answers how to stop. */
  follow(): () => void {
    const move = () => this.changes.call()
    const grow = () => {
      this.fitRows()
      move()
    }
    const stops = [
      this.horizontal.onChange(move),
      this.vertical.onChange(move),
      this.editor.onTick(() => {
        grow()
        this.showSelection()
      }),
      this.addLoop.onTick(grow),
      this.handing.onTick(grow),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** Brings a track into view below an open editor, with two others above it. */
  showTrack(trackId: string): void {
    this.vertical.jumpTo(this.offsetBelowEditor(trackId))
  }

  get isEditorOpen(): boolean {
    return this.content.topEditor !== undefined
  }

  get pixelsPerSecond(): number {
    return this.width / this.content.area.viewportInSeconds
  }

  get pixelsPerBeat(): number {
    return this.pixelsPerSecond / this.content.project.tempo.beatsPerSecond
  }

  get seconds(): number {
    return this.width === 0 ? 0 : this.horizontal.offset / this.pixelsPerSecond
  }

  xOf(beat: number): number {
    const { startBeat } = this.content.project.tempo
    return this.width / 2 - this.horizontal.offset + (beat - startBeat) * this.pixelsPerBeat
  }

  beatAt(x: number): number {
    const { startBeat } = this.content.project.tempo
    return startBeat + (x - this.width / 2 + this.horizontal.offset) / this.pixelsPerBeat
  }

  get layout(): TrackRows {
    return this.layOut(this.vertical.offset)
  }

  isSelected({ id }: Region): boolean {
    return id === this.content.area.selectedRegionId
  }

  /** A tool holds the selected region above its track. */
  get liftsSelection(): boolean {
    return traitsOf(this.content.openSheet).liftsSelectedRegion === true
  }

  /** Tracks scroll below it. */
  isOnRuler(y: number): boolean {
    const { rulerTop } = this.layout
    return this.hasRuler && y >= rulerTop && y < rulerTop + rulerHeight
  }

  rowAt(y: number): TrackRow | undefined {
    return this.layout.rows.find(({ top, height }) => y >= top && y < top + height + 1)
  }

  /** The region that one sees at this point: the selected one lies above the others. */
  regionAt(x: number, row: TrackRow): Region | undefined {
    if (row.track.id === previewTrackId) return undefined
    const beat = this.beatAt(x)
    const there = regionsOn(row.track).filter((region) => region.startBeat <= beat && beat < region.endBeat)
    return there.find((region) => this.isSelected(region)) ?? there.at(-1)
  }

  /** The row of one track grows while the one before it shrinks, and takes its place on the screen. */
  private async handOver(from: string, to: string): Promise<void> {
    this.handover = { from, to }
    this.handing.set(0)
    void this.vertical.animateTo(this.offsetBelowEditor(to), handoverDuration, easeInOutQuad)
    const hasArrived = await this.handing.forwardTo(1, easeOutQuad)
    if (!hasArrived) return
    this.handover = undefined
    this.fitRows()
    this.changes.call()
  }

  private offsetBelowEditor(trackId: string): number {
    return Math.max(0, this.tracks.findIndex(({ id }) => id === trackId) - 2) * foldedRow
  }

  /** An editor slides over the timeline, which is laid out anew once that has come to rest. */
  private get heightInSight(): number {
    return Math.min(this.height, topHeightOf(this.height, this.editor.value))
  }

  private layOut(offset: number): TrackRows {
    const { area } = this.content
    const motion = {
      editor: this.editor.value,
      isEditorOpen: this.isEditorOpen,
      selectedTrackId: area.selectedTrackId,
      addLoop: this.addLoop.value,
      handover: this.handover && { ...this.handover, share: this.handing.value },
    }
    return layOutRows(this.tracks, ({ id }) => trackHeight(id, motion), {
      height: this.heightInSight,
      offset,
      hasRuler: this.hasRuler,
    })
  }

  private fitRows(): void {
    const [{ contentHeight }, viewport] = [this.layOut(0), this.heightInSight]
    const max = Math.max(0, contentHeight - viewport)
    this.vertical.resize({ max, viewport })
    if (!this.vertical.isScrolling) this.vertical.jumpTo(clamp(this.vertical.offset, 0, max))
  }

  /** Rows fold and unfold around the selected track. */
  private showSelection(): void {
    const way = this.wayToSelection
    if (way !== 0) this.vertical.jumpTo(this.vertical.offset + way)
  }

  /** In pixels, how far one has to scroll for the whole row of the selected track. */
  private get wayToSelection(): number {
    const { selectedTrackId } = this.content.area
    const row = this.layout.rows.find(({ track }) => track.id === selectedTrackId)
    if (!row) return 0
    const lowest = this.heightInSight - buttonBand - row.height
    return row.top - clamp(row.top, rulerBand, lowest)
  }

  private fitTime(): void {
    this.horizontal.resize({
      max: endInSeconds * this.pixelsPerSecond + 2 * this.width,
      viewport: this.width,
    })
  }

  private keepTime(viewportInSeconds: number, width: number): void {
    const seconds = (this.horizontal.offset / width) * viewportInSeconds
    this.fitTime()
    this.showTime(seconds)
  }
}

/** What the timeline draws of a track. */
export const regionsOn = (track: Track): readonly Region[] =>
  track.isAudio ? track.audioRegions.values : track.noteRegions.values
