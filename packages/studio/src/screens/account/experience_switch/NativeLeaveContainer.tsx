/*
 * Gives NativeLeave its actions and has the visit tracked. useOutcome logs 'left' when the page
 * goes away after a decision, else 'not-left', so sending feedback or closing does not count as
 * leaving.
 */
import type { Named } from '../../../services/Services.ts'
import { tellFailure } from '../../../ui/error_reporting/tellFailure.ts'
import { useRouter } from '../../../ui/router/useRouter.ts'
import { NativeLeave } from './NativeLeave.tsx'
import { useOutcome } from './useOutcome.ts'

type Props = Named<'AppSettings' | 'SnackBarService' | 'StudioToggleService' | 'TrackingService'>

const category = 'mobile-native-beta-info'

export function NativeLeaveContainer(services: Props) {
  const { appSettings, snackBarService, studioToggleService, trackingService } = services
  const { pop, push } = useRouter()
  const decide = useOutcome(services, category, 'left')

  function sendFeedback() {
    trackingService.logEvent(category, { action: 'rating' })
    return push('/external_web_view', { page: 'nativeRating' })
  }

  async function leave() {
    // Has to come before the push: should that take this page away, the outcome is logged at once,
    // and a later decision would be missed.
    decide()
    trackingService.logEvent(category, { action: 'feedback' })
    await push('/external_web_view', { page: 'nativeLeaveFeedback' })
    // Reached only when the push has resolved; if it rejects, the studio is not toggled.
    await tellFailure(snackBarService, studioToggleService.toggle)
  }

  function openCommunity() {
    trackingService.logEvent(category, { action: 'discord' })
    open(appSettings.communityUrl, '_blank', 'noopener')
  }

  return (
    <NativeLeave
      onFeedback={sendFeedback}
      onLeave={leave}
      onCommunity={openCommunity}
      onClose={() => pop()}
    />
  )
}
