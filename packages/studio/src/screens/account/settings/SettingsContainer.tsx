/*
 * Feeds the settings page with the theme mode, the signed-in user and the app version, and carries
 * out the log-out. The user is loaded first, and the page is rendered from what that load gives. A
 * theme choice goes to the theme service and comes back through its stream, so the service owns
 * the mode and the state here only mirrors it. Logging out lets unsent work go first and ends the
 * session only on a yes.
 */
import { useEffect, useState } from 'react'
import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import { sendFirst } from '../../../song/saving/sendFirst.tsx'
import { UnsentWork } from '../../../song/saving/UnsentWork.ts'
import { tellFailure } from '../../../ui/error_reporting/tellFailure.ts'
import { useLoaded } from '../../../ui/loading/useLoaded.ts'
import { LoadFrame } from '../../../ui/pages/LoadFrame.tsx'
import { useRouter } from '../../../ui/router/useRouter.ts'
import { Settings } from './Settings.tsx'

type Props = Named<
  | 'AudioEngineService'
  | 'AuthenticatedClient'
  | 'AuthenticationService'
  | 'DeviceService'
  | 'ErrorReportingService'
  | 'Preferences'
  | 'SnackBarService'
  | 'ThemeService'
  | 'UserService'
>

export function SettingsContainer(services: Props) {
  const {
    authenticatedClient,
    authenticationService,
    deviceService,
    errorReportingService,
    snackBarService,
    themeService,
    userService,
  } = services
  const { push } = useRouter()
  const [themeMode, setThemeMode] = useState(themeService.mode)
  useEffect(() => {
    // The page hands a new mode to the service and never sets this state itself: without the
    // subscription it would go on showing the mode it opened with.
    const subscription = themeService.stream.subscribe(setThemeMode)
    return () => subscription.unsubscribe()
  }, [themeService])
  const loaded = useLoaded(async () => {
    const user = await userService.currentUser()
    // An error rather than an empty result, so that the page below can read the name and the
    // address without asking whether there is a user.
    if (!user) throw new Error('Nobody is signed in')
    return user
  })

  const logOut = () =>
    tellFailure(snackBarService, async () => {
      // Afterwards it would lie on this device until the same person comes back.
      const isDecided = await sendFirst(new UnsentWork(services), {
        // Nobody else ends the session.
        reachService: () => authenticatedClient.refreshCSRFToken(),
        message: t.user.settings.unsavedMessage,
        goOnAnyway: t.user.settings.logOutAnyway,
      })
      // On a no the session stays as it was and the person remains on this page.
      if (isDecided) await authenticationService.leave()
    })

  return (
    <LoadFrame loaded={loaded} errorReporting={errorReportingService}>
      {({ email, fullName }) => (
        <Settings
          themeMode={themeMode}
          onThemeMode={themeService.switchTheme}
          user={[fullName, email].filter(Boolean).join(', ')}
          appVersion={deviceService.appVersion}
          onLogOut={logOut}
          onLearnMore={() => push('/native_leave')}
        />
      )}
    </LoadFrame>
  )
}
