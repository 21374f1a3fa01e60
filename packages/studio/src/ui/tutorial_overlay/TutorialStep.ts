import type { RefObject } from 'react'

export type TutorialTooltipPlacement = 'above' | 'below'

export interface TutorialStep {
  /** The control to point at. */
  readonly target: RefObject<Element | null>
  /** One line. */
  readonly message: string
  readonly placement: TutorialTooltipPlacement
  /** The name of a heading that it would lie over, by which that gives way meanwhile. */
  readonly replaces?: 'startCreating' | 'topPicks'
  /** Darkens the screen but for a round hole over the target, and lets only taps in the hole through. */
  readonly showBarrier: boolean
  /** A tap on what the barrier darkens. */
  readonly onTapBarrier?: (() => void) | undefined
  readonly onDismiss?: (() => void) | undefined
}
