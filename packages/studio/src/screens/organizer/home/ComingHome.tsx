import { t } from '../../../i18n/strings.ts'
import projects from '../projects/Projects.module.css'
import home from './Home.module.css'
import { HomeFrame } from './HomeFrame.tsx'

/**
 * What stands there until the projects do. The build writes it into the page, which shows it without any script of the
 * app, with the styles that come no sooner than the projects.
 */
export const ComingHome = ({ styles }: { styles: string }) => (
  <div id="coming-home" className={home.coming} aria-hidden="true" inert>
    <style>{styles}</style>
    <HomeFrame page="projects" onSwitch={() => {}}>
      <div className={projects.search}>
        <p className={projects.homeTitle}>{t.organizer.projectsTitle}</p>
      </div>
    </HomeFrame>
  </div>
)
