import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import { clamp, roundToPrecision } from '@quavella/qutils/numbers'
import type { PeakData } from '../../../../song/peaks/PeakData.ts'
import { opacityOfRepeats } from '../trackRows.ts'
import { lineOf, noteLinesOf } from './noteLines.ts'

/** A region's place on the canvas. */
export interface Box {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

export interface RegionLook {
  readonly fill: string
  /** Notes and waves. */
  readonly ink: string
  /** 0 while the content is still on its way, 1 once it is here. */
  readonly content: number
  readonly peaks: PeakData | undefined
  readonly outline?: string
}

/** The stretch of the canvas, from left to right, on which anything shows. */
type Span = readonly [left: number, right: number]

const columnWidth = 4
const fadeColor = 'rgb(255 255 255 / 30%)'

const radiusOf = ({ height }: Box) => height / 8

export function paintPlainRegion(context: CanvasRenderingContext2D, box: Box, fill: string): void {
  context.fillStyle = fill
  fillRounded(context, box.x, box, Math.max(box.width - 1, 1))
}

function fillRounded(context: CanvasRenderingContext2D, x: number, box: Box, width: number): void {
  context.beginPath()
  context.roundRect(x, box.y, width, box.height, Math.min(radiusOf(box), width / 2))
  context.fill()
}

/** Once through the region's window. */
interface Pass {
  /** From the region's start: in beats, and in pixels. */
  readonly beat: number
  readonly x: number
  readonly width: number
}

/** Those that are narrower than a pixel can't be told apart: they are painted as if each had one. */
function passesInSight({ length, dataLength }: Region, box: Box, [left, right]: Span): readonly Pass[] {
  const end = Math.max(box.width - 1, 1)
  const beats = Math.max(dataLength, length / end)
  const count = roundToPrecision(length / beats)
  const width = end / count
  const first = Math.max(0, Math.floor((left - box.x) / width))
  const last = Math.min(Math.ceil(count), Math.ceil((right - box.x) / width))
  return Array.from({ length: Math.max(0, last - first) }, (_, index) => {
    const x = (first + index) * width
    return { beat: (first + index) * beats, x, width: Math.min(width, end - x) }
  })
}

/** The first pass of the region's window in full colour, its repeats lighter, with what they hold and the fades. */
export function paintRegion(
  context: CanvasRenderingContext2D,
  region: Region,
  box: Box,
  look: RegionLook,
  span: Span,
): void {
  const passes = passesInSight(region, box, span)
  paintPasses(context, box, look.fill, passes)
  context.save()
  context.fillStyle = look.ink
  context.globalAlpha *= look.content
  if (region instanceof NoteRegion) paintNotes(context, region, box, passes)
  else if (region instanceof AudioRegion && look.peaks) {
    paintWave(context, region, box, look.peaks, passes, span)
  }
  context.restore()
  paintFades(context, region, box)
  const [first] = passes
  if (look.outline && first?.x === 0) {
    context.strokeStyle = look.outline
    context.lineWidth = 1
    context.beginPath()
    context.roundRect(box.x + 0.5, box.y + 0.5, first.width - 1, box.height - 1, radiusOf(box))
    context.stroke()
  }
}

function paintPasses(
  context: CanvasRenderingContext2D,
  box: Box,
  fill: string,
  passes: readonly Pass[],
): void {
  const alpha = context.globalAlpha
  context.fillStyle = fill
  for (const { x, width } of passes) {
    context.globalAlpha = x === 0 ? alpha : alpha * opacityOfRepeats
    fillRounded(context, box.x + x, box, width)
  }
  context.globalAlpha = alpha
}

function paintNotes(
  context: CanvasRenderingContext2D,
  region: NoteRegion,
  box: Box,
  passes: readonly Pass[],
): void {
  const { blob } = region.noteData
  if (!(blob instanceof NoteBlob)) return
  const lines = noteLinesOf(blob)
  const scale = box.width / region.length
  const lineHeight = box.height / lines.count
  const { dataStartBeat, dataLength } = region
  for (const pass of passes) {
    for (const { beat, length, pitch } of blob.notes) {
      const offset = beat - dataStartBeat
      const from = pass.beat + offset
      if (offset < 0 || offset >= dataLength || from >= region.length) continue
      // Behind the region is a gap.
      const x = Math.max(0, Math.min(from * scale, box.width - 2))
      const width = Math.min((from + length) * scale, box.width - 1) - x
      const y = box.y + box.height - lineHeight * (lineOf(pitch.midiPitch, lines) + 0.5)
      context.fillRect(box.x + x, y - 1, Math.max(width, 1), 2)
    }
  }
}

/** Columns begin at the start of the region, so that they stand still on it while the timeline moves. */
function paintWave(
  context: CanvasRenderingContext2D,
  region: AudioRegion,
  box: Box,
  peaks: PeakData,
  passes: readonly Pass[],
  [left, right]: Span,
): void {
  const seconds = region.length / region.tempo.beatsPerSecond
  const step = (columnWidth / box.width) * seconds
  const middle = box.y + box.height / 2
  for (const pass of passes) {
    const x = box.x + pass.x
    const end = Math.min(x + pass.width, right)
    const first = Math.max(0, Math.floor((left - x) / columnWidth))
    const last = Math.ceil((end - x) / columnWidth)
    if (last <= first) continue
    const columns = peaks.maxSamplesInRange(last - first, step, region.dataStart + first * step)
    for (const [column, peak] of columns.entries()) {
      if (peak === 0) continue
      const half = Math.max((box.height / 2) * Math.min(1, 0.7 * peak), 0.5)
      const start = x + (first + column) * columnWidth
      context.fillRect(start, middle - half, Math.min(2, end - start), half * 2)
    }
  }
}

/** Lightens what lies above the line of each fade. */
function paintFades(
  context: CanvasRenderingContext2D,
  { fadeInBeats, fadeOutBeats, length }: Region,
  { x, y, width, height }: Box,
): void {
  const scale = width / length
  const paintCorner = (from: number, to: number, corner: number) => {
    context.beginPath()
    context.moveTo(x + from, y)
    context.lineTo(x + to, y)
    context.lineTo(x + corner, y + height)
    context.fill()
  }
  context.fillStyle = fadeColor
  if (fadeInBeats > 0) paintCorner(0, clamp(fadeInBeats * scale, 0, width), 0)
  if (fadeOutBeats > 0) paintCorner(clamp((length - fadeOutBeats) * scale, 0, width), width, width)
}
