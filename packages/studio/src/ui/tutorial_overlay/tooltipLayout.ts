import { clamp } from '@quavella/qutils/numbers'
import type { TutorialTooltipPlacement } from './TutorialStep.ts'

const margin = 8
const gap = 10
const padding = 14
const minWidth = 80
export const caretWidth = 14
/** The pill's corner and half the caret. */
const caretInset = 8 + caretWidth / 2

interface Target {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly bottom: number
}

/** Where the pill stands and its caret points, in pixels. `edge` is the end of the caret at the target. */
export function tooltipLayout(
  target: Target,
  placement: TutorialTooltipPlacement,
  textWidth: number,
  screenWidth: number,
) {
  const centre = target.left + target.width / 2
  const width = Math.ceil(Math.min(textWidth + 2 * padding, Math.max(minWidth, screenWidth - 2 * margin)))
  const left = clamp(centre - width / 2, margin, screenWidth - width - margin)
  return {
    width,
    left,
    caretCentre: clamp(centre, left + caretInset, left + width - caretInset),
    edge: placement === 'below' ? target.bottom + gap : target.top - gap,
  }
}
