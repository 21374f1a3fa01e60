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

/** The first pass of the region's window in full colour, its repeats lighter, with what they hold and the fades. */
export function paintRegion(
  context: CanvasRenderingContext2D,
  region: Region,
  box: Box,
  look: RegionLook,
  span: Span,
): void {
  const passes = roundToPrecision(region.length / region.dataLength)
  const passWidth = (box.width - 1) / passes
  paintPasses(context, box, look.fill, passes, passWidth, span)
  context.save()
  context.fillStyle = look.ink
  context.globalAlpha *= look.content
  if (region instanceof NoteRegion) paintNotes(context, region, box, span)
  else if (region instanceof AudioRegion && look.peaks) {
    paintWave(context, region, box, look.peaks, passWidth, span)
  }
  context.restore()
  paintFades(context, region, box)
  if (look.outline) {
    context.strokeStyle = look.outline
    context.lineWidth = 1
    context.beginPath()
    const width = Math.min(passWidth, box.width) - 1
    context.roundRect(box.x + 0.5, box.y + 0.5, width, box.height - 1, radiusOf(box))
    context.stroke()
  }
}

function paintPasses(
  context: CanvasRenderingContext2D,
  box: Box,
  fill: string,
  passes: number,
  passWidth: number,
  [left, right]: Span,
): void {
  const alpha = context.globalAlpha
  context.fillStyle = fill
  const first = Math.max(0, Math.floor((left - box.x) / passWidth))
  const end = Math.min(Math.ceil(passes), Math.ceil((right - box.x) / passWidth))
  for (let pass = first; pass < end; pass++) {
    context.globalAlpha = pass === 0 ? alpha : alpha * opacityOfRepeats
    const x = pass * passWidth
    fillRounded(context, box.x + x, box, Math.min(passWidth, box.width - 1 - x))
  }
  context.globalAlpha = alpha
}

function paintNotes(
  context: CanvasRenderingContext2D,
  region: NoteRegion,
  box: Box,
  [left, right]: Span,
): void {
  const { blob } = region.noteData
  if (!(blob instanceof NoteBlob)) return
  const lines = noteLinesOf(blob)
  const scale = box.width / region.length
  const lineHeight = box.height / lines.count
  const { dataStartBeat, dataLength } = region
  const firstPass = Math.max(0, Math.floor((left - box.x) / scale / dataLength))
  const endBeat = Math.min(region.length, (right - box.x) / scale)
  for (let start = firstPass * dataLength; start < endBeat; start += dataLength) {
    for (const { beat, length, pitch } of blob.notes) {
      const offset = beat - dataStartBeat
      const from = start + offset
      if (offset < 0 || offset >= dataLength || from >= endBeat) continue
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
  passWidth: number,
  [left, right]: Span,
): void {
  const seconds = region.length / region.tempo.beatsPerSecond
  const step = (columnWidth / box.width) * seconds
  const middle = box.y + box.height / 2
  const end = Math.min(box.x + box.width - 1, right)
  for (let x = box.x; x < end; x += passWidth) {
    const passEnd = Math.min(x + passWidth, end)
    const first = Math.max(0, Math.floor((left - x) / columnWidth))
    const last = Math.ceil((passEnd - x) / columnWidth)
    if (last <= first) continue
    const columns = peaks.maxSamplesInRange(last - first, step, region.dataStart + first * step)
    for (const [column, peak] of columns.entries()) {
      if (peak === 0) continue
      const half = Math.max((box.height / 2) * Math.min(1, 0.7 * peak), 0.5)
      const start = x + (first + column) * columnWidth
      context.fillRect(start, middle - half, Math.min(2, passEnd - start), half * 2)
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
