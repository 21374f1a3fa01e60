import { type ReactNode, useState } from 'react'
import type { Named } from '../../../services/Services.ts'
import { useLoaded } from '../../../ui/loading/useLoaded.ts'
import { isUnanswered } from '../../../ui/loading/useRetry.ts'
import { LoadFrame } from '../../../ui/pages/LoadFrame.tsx'
import { useRouter } from '../../../ui/router/useRouter.ts'
import { Start } from './Start.tsx'

type Props = Named<'AuthenticationService' | 'ErrorReportingService' | 'NavigationService'>

/** Welcomes newcomers at once, without any answer of the service. */
export function StartContainer(services: Props) {
  const { push } = useRouter()
  const [isUser] = useState(services.authenticationService.isSessionCookieAuthenticated)
  const start = <Start onSignUp={() => push('/signup')} onLogIn={() => push('/login')} />
  return isUser ? <ReturningUser {...services}>{start}</ReturningUser> : start
}

/** Whoever is signed in still goes on from here. */
function ReturningUser({
  authenticationService,
  errorReportingService,
  navigationService,
  children,
}: Props & { children: ReactNode }) {
  const loaded = useLoaded(async () => {
    const isUser = await authenticationService.restoreSession().catch((error) => {
      // Whoever is signed in stays so, and their songs are here.
      if (isUnanswered(error)) return true
      throw error
    })
    if (!isUser) return
    await navigationService.goInitialLoggedInRoute()
    // The next page takes the place of this one. Should it not, there is the welcome.
    await new Promise((resolve) => setTimeout(resolve, 2000))
  })
  return (
    <LoadFrame loaded={loaded} errorReporting={errorReportingService}>
      {() => children}
    </LoadFrame>
  )
}
