import { t } from '../../../i18n/strings.ts'
import projects from '../projects/Projects.module.css'
import { HomeFrame } from './HomeFrame.tsx'

/** What stands there until the projects do. */
export const ComingHome = () => (
  <HomeFrame page="projects" onSwitch={() => {}}>
    <div className={projects.search}>
      <p className={projects.homeTitle}>{t.organizer.projectsTitle}</p>
    </div>
  </HomeFrame>
)
