/*
 * Ties the hints to the life of a component: one OnboardingHints is made on the first render and
 * kept, connected on mount and stopped on unmount through the function that connect returns.
 */
import { useEffect, useState } from 'react'
import { TutorialOverlay } from '../../ui/tutorial_overlay/TutorialOverlay.tsx'
import type { StudioSession } from '../studio_session/StudioSession.ts'
import { OnboardingHints } from './OnboardingHints.tsx'

/** What leads newcomers through the studio. */
export function OnboardingOverlay({ session }: { session: StudioSession }) {
  const [hints] = useState(
    () => new OnboardingHints({ ...session.needs, ...session, openInvite: session.collaboration.openInvite }),
  )
  useEffect(() => hints.connect(), [hints])
  return <TutorialOverlay engine={hints.engine} />
}
