import type { SigninProvider } from '@quavella/qv_api_client/contract/fields'
import { useState } from 'react'
import type { AuthenticationResult } from '../../../app/authentication/AuthenticationResult.ts'
import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import { ErrorClass } from '../../../ui/error_reporting/ErrorClass.ts'
import { useRouter } from '../../../ui/router/useRouter.ts'
import { forgetDrafts } from './drafts.ts'

export type EntranceServices = Named<
  'AuthenticationService' | 'ErrorReportingService' | 'NavigationService' | 'SnackBarService'
>

/** In pixels, from the bottom of the screen: whoever can't log in wants the link there to a new password. */
const bottomMargin = 72

/** What the pages on the way into an account do alike. */
export function useEntrance(services: EntranceServices) {
  const { authenticationService, errorReportingService, navigationService, snackBarService } = services
  const { push } = useRouter()
  const [isLoading, setLoading] = useState(false)

  const say = (message: string) =>
    void snackBarService.showSnackBar(message, { bottomMargin, duration: 4000 })
  const complain = (message: string) =>
    void snackBarService.showSnackBar(message, { bottomMargin, duration: 4000, themeSet: 'negative' })

  /** Lets the page wait while something is done. When that fails, the page is as it was. */
  async function wait(work: () => Promise<unknown>): Promise<void> {
    // What went wrong before is over.
    snackBarService.hideCurrentSnackBar()
    setLoading(true)
    try {
      await work()
    } catch (error) {
      errorReportingService.reportException(error)
      complain(ErrorClass.fromError(error).userFacingDescription)
    } finally {
      setLoading(false)
    }
  }

  /** Goes in when the service has let somebody in, else says that it has not. */
  async function enter(result: AuthenticationResult, failure: string): Promise<void> {
    if (result !== 'success') return complain(failure)
    forgetDrafts()
    await navigationService.goInitialLoggedInRoute()
  }

  /** Whoever is new is asked for more on a page with this title. */
  const signInWith = (provider: SigninProvider, title: string) =>
    wait(async () => {
      const loginToken = await authenticationService.askProvider(provider)
      if (!loginToken) return
      if (loginToken === 'notSetUp') return complain(t.user.login.notSetUp)
      if (await authenticationService.isNewUser(loginToken)) {
        await push('/signup_social', { loginToken, title })
      } else {
        await enter(await authenticationService.tokenLogin(loginToken), t.user.login.loginFailed)
      }
    })

  return { isLoading, wait, enter, signInWith, say, complain }
}
