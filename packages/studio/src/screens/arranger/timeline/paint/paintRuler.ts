import type { ITempo } from '@quavella/qtime/ITempo'
import { textScale } from '../../../../ui/themes/textScale.ts'
import type { ThemeColors } from '../../../../ui/themes/themeColors.ts'
import { canvasFont, typeScale } from '../../../../ui/themes/typeScale.ts'
import { type CycleRange, rulerHeight } from '../trackRows.ts'

interface RulerLook {
  readonly tempo: ITempo
  /** Beats between the numbers and dots, and between the steps of the tools. */
  readonly grid: number
  readonly steps: number
  readonly firstBeat: number
  readonly lastBeat: number
  readonly xOf: (beat: number) => number
  readonly cycle: CycleRange | undefined
  /** The bars at the ends of the cycle; none while nobody can take them. How far each sways, in pixels. */
  readonly grabBars: { readonly start: GrabBar; readonly end: GrabBar } | undefined
}

interface GrabBar {
  readonly isOpen: boolean
  readonly sway: number
}

export function paintRuler(
  context: CanvasRenderingContext2D,
  width: number,
  colors: ThemeColors,
  look: RulerLook,
): void {
  context.fillStyle = colors.base.backgroundBase
  context.fillRect(0, 0, width, rulerHeight)
  if (look.cycle && look.cycle.start < look.cycle.end) paintCycle(context, colors, look, look.cycle)
  paintMarks(context, colors, look)
}

function paintCycle(
  context: CanvasRenderingContext2D,
  colors: ThemeColors,
  { xOf, grabBars }: RulerLook,
  cycle: CycleRange,
): void {
  const accent = colors.primary.backgroundBase
  const [start, end] = [xOf(cycle.start), xOf(cycle.end)]
  context.fillStyle = accent
  context.fillRect(start, 0, end - start, 3)
  context.globalAlpha = 0.15
  context.fillRect(start, 0, end - start, rulerHeight)
  context.globalAlpha = 1
  for (const [x, inwards] of [
    [start, 8],
    [end, -8],
  ] as const) {
    context.beginPath()
    context.moveTo(x, 0)
    context.lineTo(x + inwards, 0)
    context.lineTo(x, 8)
    context.fill()
  }
  if (!grabBars) return
  for (const [x, bar] of [
    [start - 11, grabBars.start],
    [end + 8, grabBars.end],
  ] as const) {
    context.fillStyle = bar.isOpen ? colors.base.textBase : accent
    context.beginPath()
    context.roundRect(x + bar.sway, 0, 3, rulerHeight, 1.5)
    context.fill()
  }
}

/** Numbers at bars that fall on the grid, dots for everything else that tools can reach. */
function paintMarks(context: CanvasRenderingContext2D, colors: ThemeColors, look: RulerLook): void {
  const { tempo, grid, steps, firstBeat, lastBeat, xOf } = look
  const { beatsPerBar } = tempo.timeSignature
  const middle = (typeScale.labelMedium.lineHeight * textScale) / 2 + 4
  context.font = canvasFont('labelMedium')
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  const first = Math.max(0, Math.floor(firstBeat / steps) - 1)
  context.fillStyle = colors.base.textBase
  // All dots are filled at once: a hundred times that would be the longest part of a frame.
  context.beginPath()
  for (let step = first; step * steps <= lastBeat + steps; step++) {
    const beat = step * steps
    const x = xOf(beat)
    if (beat % grid === 0 && beat % beatsPerBar === 0) {
      context.fillText(String(beat / beatsPerBar + 1), x, middle)
    } else {
      context.moveTo(x + 1, middle)
      context.arc(x, middle, 1, 0, 2 * Math.PI)
    }
  }
  context.fillStyle = colors.base.essentialSubdued
  context.fill()
}
