import { or, record, text } from '@quavella/qutils/codecs'
import { type ReactElement, useEffect } from 'react'
import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import { LoadIndicator } from '../../../ui/controls/LoadIndicator.tsx'

type Needs = Named<'AuthenticationService' | 'NavigationService' | 'Router' | 'SnackBarService'>

const sessionData = record({ loginType: or(text, ''), token: or(text, '') })

/** Leads on once the app is on screen: before that there is no place for a message. */
function Onwards({ leadOn }: { leadOn: () => void }) {
  useEffect(leadOn, [leadOn])
  return <LoadIndicator />
}

/** Signs in a student whom a learning platform has sent here. There is nothing to see but that it is under way. */
export async function launch(services: Needs, query: string): Promise<ReactElement> {
  const { authenticationService, navigationService, router, snackBarService } = services
  const { loginType, token } = sessionData.read(
    JSON.parse(new URLSearchParams(query).get('sessionData') ?? '{}'),
  )
  await authenticationService.launch({ provider: loginType, token })

  async function leadOn() {
    // Somebody else may be signed in still.
    if (authenticationService.isSessionCookieAuthenticated()) await navigationService.goInitialLoggedInRoute()
    else await router.go('/')
    await snackBarService.showSnackBar(t.app.launchFailed, { bottomMargin: 16, duration: 4000 })
  }

  let isLeading = false
  return (
    <Onwards
      leadOn={() => {
        // React may run an effect twice.
        if (!isLeading) void leadOn()
        isLeading = true
      }}
    />
  )
}
