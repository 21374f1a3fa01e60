import type { RefObject } from 'react'

const anchor = (): RefObject<HTMLDivElement | null> => ({ current: null })

/** What the hints of the loop onboarding point at, while it is on screen. */
export const OnboardingKeys = {
  /** In the studio's navigation. */
  loopsNavItem: anchor(),
  /** In the row of the loop that is being heard. */
  addLoopButton: anchor(),
  /** Where the first loop can be heard. */
  topPreviewButton: anchor(),
  tagRow: anchor(),
}
