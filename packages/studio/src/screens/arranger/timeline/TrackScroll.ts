import type { Track } from '@quavella/qproject/tracks/Track'
import type { Listeners } from '@quavella/qutils/Listeners'
import { clamp } from '@quavella/qutils/numbers'
import { previewTrackId } from '../../../song/loops/previewTrack.ts'
import { AnimationValue } from '../../../ui/motion/AnimationValue.ts'
import { easeOutQuad } from '../../../ui/motion/curves.ts'
import { Scroller } from '../../../ui/scrolling/Scroller.ts'
import { keptHeight, topHeightOf } from '../../../ui/split_view/splitHeights.ts'
import type { TimelineContent } from './Timeline.ts'
import { rowHeight, rulerHeight, type TrackRow, tracksInOrder } from './trackRows.ts'

/** The ruler, and a gap below it. */
const rulerBand = rulerHeight + 4
/** Free space below the last track. */
const footer = 68
/** The transport's buttons above the lower edge, and a gap. */
const buttonBand = 60
/** What an open editor leaves to the tracks: large texts make the ruler higher. */
const trackBand = keptHeight - buttonBand - rulerBand
/** A track there that isn't selected. */
const leastHeight = 3
/** The selected one, and how many of the others show above it. */
const selectedHeight = clamp(trackBand, leastHeight, 38)
const countAbove = clamp(Math.floor((trackBand - selectedHeight) / (leastHeight + 1)), 0, 2)
/** Milliseconds in which a jam goes over to another track. */
const handoverDuration = 300

type Content = Pick<TimelineContent, 'project' | 'area' | 'topEditor'>

interface Parts {
  /** How far an editor is open. */
  readonly editor: AnimationValue
  readonly addLoop: AnimationValue
  readonly hasRuler: boolean
  /** Called whenever tracks have moved. */
  readonly changes: Listeners
}

interface Layout {
  readonly rows: readonly TrackRow[]
  readonly nextTop: number
  readonly rulerTop: number
}

/**
 * Tracks lie below each other. Where they stand follows from where the user has scrolled, from the selected track
 * and from how far an editor is open: once it has closed, they stand where they stood.
 */
export class TrackScroll {
  readonly scroller = new Scroller()
  height = 0
  /** Until another one is selected or an editor opens, this one is kept in sight instead of the selected one. */
  addedTrackId: string | undefined
  private readonly parts: Parts
  private content: Content
  private tracks: readonly Track[]
  /** Where the user has scrolled, in pixels: the offset while no editor is open, if there is room for it. */
  private home = 0
  /** From there it is moved as little as the selected track needs to be in sight. */
  private showsSelection = false
  private isPlacing = false
  private lastTrackId: string | undefined
  private readonly handover = new AnimationValue({ value: 1, expandDuration: handoverDuration })
  /** None after something has changed that it depends on. */
  private layout: Layout | undefined

  constructor(content: Content, parts: Parts) {
    this.content = content
    this.parts = parts
    this.tracks = tracksInOrder(content.project)
    this.scroller.onChange(() => {
      if (!this.isPlacing) this.remember()
      this.layout = undefined
      parts.changes.call()
    })
    for (const animation of [parts.editor, parts.addLoop, this.handover]) {
      animation.onTick(() => {
        this.place()
        parts.changes.call()
      })
    }
  }

  show(content: Content): void {
    const { project, area, topEditor } = this.content
    this.content = content
    if (content.project !== project) this.tracks = tracksInOrder(content.project)
    const isSelectionNew = content.area.selectedTrackId !== area.selectedTrackId
    if (isSelectionNew || (content.topEditor && !topEditor)) {
      this.addedTrackId = undefined
      if (this.parts.editor.value === 0) this.remember()
    }
    if (isSelectionNew) this.goOnFrom(area.selectedTrackId)
    this.place()
  }

  /** Shows a track that was added without being selected, below an open editor once that has closed. */
  showAdded(trackId: string): void {
    this.addedTrackId = trackId
    this.showsSelection = true
    this.place()
    this.parts.changes.call()
  }

  resize(height: number): void {
    const isFirst = this.height === 0
    this.height = height
    this.place()
    if (isFirst && this.parts.editor.value === 0) this.remember()
  }

  get rows(): readonly TrackRow[] {
    return this.laidOut.rows
  }

  /** The upper edge of a track that comes below the others. */
  get nextTop(): number {
    return this.laidOut.nextTop
  }

  /** The upper edge of the ruler: it comes down only with tracks that are pulled down or centred. */
  get rulerTop(): number {
    return this.laidOut.rulerTop
  }

  /** Tracks scroll below it. */
  isOnRuler(y: number): boolean {
    return this.parts.hasRuler && y >= this.rulerTop && y < this.rulerTop + rulerHeight
  }

  /** Where tracks end at the latest: above an open editor, the transport's buttons have their own place. */
  get end(): number {
    const editor = this.parts.editor.value
    return this.heightInSight(editor) - buttonBand * editor
  }

  rowAt(y: number): TrackRow | undefined {
    return this.rows.find(({ top, height }) => y >= top && y < top + height + 1)
  }

  private get laidOut(): Layout {
    this.layout ??= this.layOut()
    return this.layout
  }

  /** A list that is shorter than the view stands in its middle. */
  private layOut(): Layout {
    const editor = this.parts.editor.value
    const free = this.heightInSight(editor) - this.contentHeight(editor)
    const listTop = Math.max(0, free / 2) + this.band - this.scroller.offset
    let top = listTop + 0.5
    const rows = this.tracks.map((track) => {
      const row = { track, top, height: this.heightOf(track, editor) }
      top += row.height + 1
      return row
    })
    return { rows, nextTop: top, rulerTop: Math.max(0, listTop - rulerBand) }
  }

  /** The row of one track grows while the one before it shrinks, and takes its place on the screen. */
  private goOnFrom(trackId: string | undefined): void {
    if (this.content.topEditor !== 'jam' || trackId === undefined) return
    this.lastTrackId = trackId
    this.handover.set(0)
    void this.handover.forwardTo(1, easeOutQuad)
  }

  private remember(): void {
    this.home = this.scroller.offset
    this.showsSelection = Math.abs(this.withSelection(this.home) - this.home) < 1
  }

  private place(): void {
    const { scroller } = this
    const editor = this.parts.editor.value
    this.layout = undefined
    scroller.resize({ max: this.maxOffset(editor), viewport: this.heightInSight(editor) })
    // Whoever has worked on a track finds it again.
    if (editor === 1) this.showsSelection = true
    if (editor === 0 && scroller.isScrolling) return
    this.isPlacing = true
    scroller.jumpTo(between(this.offsetInFullView, this.offsetBelowEditor, editor))
    this.isPlacing = false
  }

  private get offsetInFullView(): number {
    const offset = this.showsSelection ? this.withSelection(this.home) : this.home
    return clamp(offset, 0, this.maxOffset(0))
  }

  /** Loops are added at the end. In other editors some tracks show above the selected one. */
  private get offsetBelowEditor(): number {
    const { topEditor, area } = this.content
    if (topEditor === 'loopBrowser') return this.maxOffset(1)
    const offsetFor = (trackId: string | undefined) =>
      Math.max(0, this.indexOf(trackId) - countAbove) * (leastHeight + 1)
    return between(offsetFor(this.lastTrackId), offsetFor(area.selectedTrackId), this.handover.value)
  }

  /** The next offset at which the whole row of the selected track is in sight, while no editor is open. */
  private withSelection(offset: number): number {
    const index = this.indexOf(this.addedTrackId ?? this.content.area.selectedTrackId)
    if (index < 0) return offset
    const top = this.band + 0.5 + this.heightOfRows(0, index)
    return top - clamp(top - offset, this.band, this.height - buttonBand - rowHeight)
  }

  private indexOf(trackId: string | undefined): number {
    return this.tracks.findIndex(({ id }) => id === trackId)
  }

  private get band(): number {
    return this.parts.hasRuler ? rulerBand : 0
  }

  private maxOffset(editor: number): number {
    return Math.max(0, this.contentHeight(editor) - this.heightInSight(editor))
  }

  /** An editor slides over the timeline, which is laid out anew once that has come to rest. */
  private heightInSight(editor: number): number {
    return Math.min(this.height, topHeightOf(this.height, editor))
  }

  private contentHeight(editor: number): number {
    return this.band + this.heightOfRows(editor, this.tracks.length) + (this.parts.hasRuler ? footer : 0)
  }

  private heightOfRows(editor: number, count: number): number {
    return this.tracks.slice(0, count).reduce((sum, track) => sum + this.heightOf(track, editor) + 1, 0)
  }

  private heightOf({ id }: Track, editor: number): number {
    if (id === previewTrackId) return 30 * editor + 4 * this.parts.addLoop.value
    const handover = this.handover.value
    let folded = leastHeight
    if (id === this.content.area.selectedTrackId) folded = between(0, selectedHeight, handover)
    else if (id === this.lastTrackId) folded = between(selectedHeight, leastHeight, handover)
    return between(this.parts.hasRuler ? rowHeight : this.fittingHeight, folded, editor)
  }

  /** Of a finished song one sees all tracks, as long as they can be told apart. */
  private get fittingHeight(): number {
    return clamp(this.height / this.tracks.length - 1, 12, 80)
  }
}

/** Exact at both ends. */
const between = (from: number, to: number, share: number) => from * (1 - share) + to * share
