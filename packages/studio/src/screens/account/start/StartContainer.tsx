import type { Named } from '../../../services/Services.ts'
import { useLoaded } from '../../../ui/loading/useLoaded.ts'
import { LoadFrame } from '../../../ui/pages/LoadFrame.tsx'
import { useRouter } from '../../../ui/router/useRouter.ts'
import { Start } from './Start.tsx'

type Props = Named<'AuthenticationService' | 'ErrorReportingService' | 'NavigationService'>

/** Whoever is signed in still goes on from here at once. */
export function StartContainer({ authenticationService, errorReportingService, navigationService }: Props) {
  const { push } = useRouter()
  const loaded = useLoaded(async () => {
    if (!(await authenticationService.restoreSession())) return
    await navigationService.goInitialLoggedInRoute()
    // The next page takes the place of this one. Should it not, there is the welcome.
    await new Promise((resolve) => setTimeout(resolve, 2000))
  })
  return (
    <LoadFrame loaded={loaded} errorReporting={errorReportingService}>
      {() => <Start onSignUp={() => push('/signup')} onLogIn={() => push('/login')} />}
    </LoadFrame>
  )
}
