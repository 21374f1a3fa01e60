import { useEffect, useRef } from 'react'
import type { Named } from '../../../services/Services.ts'

/** Reports that a page was seen and, when it is left, what came of it. Call the answer when somebody has decided. */
export function useOutcome(
  { trackingService }: Named<'TrackingService'>,
  category: string,
  decided: string,
): () => void {
  const hasDecided = useRef(false)
  useEffect(() => {
    trackingService.logEvent(category, { action: 'viewed' })
    return () =>
      trackingService.logEvent(category, { action: hasDecided.current ? decided : `not-${decided}` })
  }, [trackingService, category, decided])
  return () => {
    hasDecided.current = true
  }
}
