/*
 * Shows either the projects or the settings inside a common frame, and keeps the chosen page in
 * local state. On arrival it records that the welcome was shown, persists the studio preference
 * and suspends the audio. The pages below read the store of the audio engine through the context,
 * and take their services from the props. Switching pages also settles pending navigation and
 * stops the list's playback.
 */
import { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { useEffect, useState } from 'react'
import { hasShownOptOutWelcome } from '../../../app/navigation/NavigationService.ts'
import type { Named } from '../../../services/Services.ts'
import { useRouter } from '../../../ui/router/useRouter.ts'
import { StoreContext } from '../../../ui/store/useSubState.ts'
import { SettingsContainer } from '../../account/settings/SettingsContainer.tsx'
import type { ProjectListNeeds } from '../projects/ProjectListSession.ts'
import { ProjectsContainer } from '../projects/ProjectsContainer.tsx'
import { HomeFrame, type HomePage } from './HomeFrame.tsx'
import { OptOutBanner } from './OptOutBanner.tsx'

type Props = ProjectListNeeds &
  Named<
    | 'AudioEngineService'
    | 'AuthenticatedClient'
    | 'AuthenticationService'
    | 'Preferences'
    | 'StudioToggleService'
    | 'ThemeService'
    | 'UserService'
  >

/** Where a user of the studio lands: their projects, and their settings. */
export function HomeContainer(services: Props) {
  const {
    audioEngineService,
    playlistPlaybackService,
    preferences,
    studioToggleService,
    trackingService,
    userService,
  } = services
  const { stay } = useRouter()
  const [page, setPage] = useState<HomePage>('projects')
  // The three calls are not awaited, so the page shows without waiting for storage or audio. They
  // run again only if one of these services is replaced.
  useEffect(() => {
    void preferences.write(hasShownOptOutWelcome, 'true')
    void studioToggleService.persistNativeStudioPreference()
    // Nothing sounds here: the device belongs to others.
    void audioEngineService.getController(AudioController).suspend()
  }, [audioEngineService, preferences, studioToggleService])

  // The order counts: stay() comes before the comparison, so choosing the page already shown still
  // calls it, but leaves playback running.
  function switchPage(next: HomePage) {
    // What they chose last counts, and not the song that is still on its way.
    void stay()
    if (next === page) return
    // The player of the list goes with it.
    void playlistPlaybackService.stopPlayback()
    // Changing the page unmounts the other one, so what its components hold in local state is
    // lost.
    setPage(next)
  }

  return (
    <StoreContext value={audioEngineService.store}>
      <HomeFrame page={page} onSwitch={switchPage}>
        {page === 'projects' ? (
          <>
            <OptOutBanner
              snackBarService={services.snackBarService}
              userService={userService}
              trackingService={trackingService}
              studioToggleService={studioToggleService}
            />
            <ProjectsContainer services={services} />
          </>
        ) : (
          <SettingsContainer {...services} />
        )}
      </HomeFrame>
    </StoreContext>
  )
}
