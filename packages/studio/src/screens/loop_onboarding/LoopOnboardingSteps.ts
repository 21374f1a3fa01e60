/*
 * Maps cues of the onboarding to the hints that OnboardingHints shows for them. A cue without an
 * entry shows no hint and takes down the one before it.
 */
import { t } from '../../i18n/strings.ts'
import type { LoopOnboardingCue } from '../../song/loop_onboarding/LoopOnboardingStateMachine.ts'
import type { TutorialStep } from '../../ui/tutorial_overlay/TutorialStep.ts'
import { OnboardingKeys } from './OnboardingKeys.ts'

/**
 * Without a duration a hint has no timer, and stays until it is dismissed or the cue changes.
 */
type Hint = Pick<TutorialStep, 'target' | 'message' | 'placement' | 'replaces' | 'showBarrier'> & {
  /** In milliseconds. */
  readonly duration?: number
}

/** The hint of each cue that has one. */
export const LoopOnboardingSteps: Partial<Record<LoopOnboardingCue, () => Hint>> = {
  // A function, so the text is looked up when the hint is shown, not when this module loads.
  start: () => ({
    target: OnboardingKeys.loopsNavItem,
    message: t.contributor.onboardingStartTooltip,
    placement: 'above',
    replaces: 'startCreating',
    showBarrier: true,
  }),
  firstLoop: () => ({
    target: OnboardingKeys.addLoopButton,
    message: t.contributor.onboardingFirstLoopTooltip,
    placement: 'above',
    showBarrier: false,
  }),
  secondLoop: () => ({
    target: OnboardingKeys.topPreviewButton,
    message: t.contributor.onboardingSecondLoopTooltip,
    placement: 'above',
    replaces: 'topPicks',
    showBarrier: false,
    duration: 7000,
  }),
  fallback: () => ({
    target: OnboardingKeys.tagRow,
    message: t.contributor.onboardingTagsTooltip,
    placement: 'below',
    showBarrier: false,
    duration: 25_000,
  }),
}
