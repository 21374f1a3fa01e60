/*
 * Connects the invitation to the router, the tracking and the studio toggle. Closing it without
 * joining is logged as 'not-opted-in'.
 */
import type { Named } from '../../../services/Services.ts'
import { tellFailure } from '../../../ui/error_reporting/tellFailure.ts'
import { useRouter } from '../../../ui/router/useRouter.ts'
import { NativeOptIn } from './NativeOptIn.tsx'
import { useOutcome } from './useOutcome.ts'

export function NativeOptInContainer(
  services: Named<'SnackBarService' | 'StudioToggleService' | 'TrackingService'>,
) {
  const { pop } = useRouter()
  const optIn = useOutcome(services, 'mobile-native-opt-in', 'opted-in')

  function join() {
    // Before the toggle, as the outcome is read when the page goes away.
    optIn()
    return tellFailure(services.snackBarService, services.studioToggleService.toggle)
  }

  return <NativeOptIn onJoin={join} onClose={() => pop()} />
}
