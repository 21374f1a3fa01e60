import { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { useEffect, useState } from 'react'
import { hasShownOptOutWelcome } from '../../../app/navigation/NavigationService.ts'
import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import { IconOverLabel } from '../../../ui/lists/IconOverLabel.tsx'
import { StoreContext } from '../../../ui/store/useSubState.ts'
import { SettingsContainer } from '../../account/settings/SettingsContainer.tsx'
import type { ProjectListNeeds } from '../projects/ProjectListSession.ts'
import { ProjectsContainer } from '../projects/ProjectsContainer.tsx'
import styles from './Home.module.css'
import { OptOutBanner } from './OptOutBanner.tsx'

type Props = ProjectListNeeds &
  Named<
    | 'AudioEngineService'
    | 'AuthenticationService'
    | 'Preferences'
    | 'StudioToggleService'
    | 'ThemeService'
    | 'UserService'
  >

type HomePage = 'projects' | 'settings'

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
  const [page, setPage] = useState<HomePage>('projects')
  useEffect(() => {
    void preferences.write(hasShownOptOutWelcome, 'true')
    void studioToggleService.persistNativeStudioPreference()
    // Nothing sounds here: the device belongs to others.
    void audioEngineService.getController(AudioController).suspend()
  }, [audioEngineService, preferences, studioToggleService])

  function switchPage(next: HomePage) {
    if (next === page) return
    // The player of the list goes with it.
    void playlistPlaybackService.stopPlayback()
    setPage(next)
  }

  return (
    <StoreContext value={audioEngineService.store}>
      <div className={styles.home}>
        {page === 'projects' ? (
          <main className={styles.page}>
            <OptOutBanner
              snackBarService={services.snackBarService}
              userService={userService}
              trackingService={trackingService}
              studioToggleService={studioToggleService}
            />
            <ProjectsContainer services={services} />
          </main>
        ) : (
          <main className={styles.page}>
            <SettingsContainer {...services} />
          </main>
        )}
        <nav className={styles.navigation}>
          {(['projects', 'settings'] as const).map((name) => (
            <IconOverLabel
              key={name}
              icon={name === 'projects' ? 'audio' : 'settings'}
              label={name === 'projects' ? t.organizer.projectsTitle : t.organizer.settings}
              subdued={name !== page}
              aria-current={name === page ? 'page' : undefined}
              minimumDuration={0}
              onPress={() => switchPage(name)}
            />
          ))}
        </nav>
      </div>
    </StoreContext>
  )
}
