import { resolveAppLocale } from '../../../i18n/locale_activation.ts'
import { t } from '../../../i18n/strings.ts'
import { useLocale } from '../../../i18n/TranslationProvider.tsx'
import { LoadIndicator } from '../../../ui/controls/LoadIndicator.tsx'
import projects from '../projects/Projects.module.css'
import styles from './Home.module.css'
import { HomeFrame } from './HomeFrame.tsx'

/** What stands there until the projects do. Whoever listens hears only that something loads. */
export function ComingHome() {
  const hasTexts = useLocale() === resolveAppLocale(navigator.languages)
  return (
    <div className={styles.coming}>
      {hasTexts && (
        <div aria-hidden="true" inert>
          <HomeFrame page="projects">
            <div className={projects.search}>
              <p className={projects.homeTitle}>{t.organizer.projectsTitle}</p>
            </div>
          </HomeFrame>
        </div>
      )}
      <LoadIndicator backgroundColor="transparent" />
    </div>
  )
}
