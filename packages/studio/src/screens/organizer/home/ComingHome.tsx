/*
 * Draws the frame of the projects page with its title, search bar and buttons but no list, and
 * needs no services or store to do so.
 */
import { t } from '../../../i18n/strings.ts'
import { QuickRecordTarget } from '../../quick_recording/QuickRecordTarget.tsx'
import { NewProjectButton } from '../projects/NewProjectButton.tsx'
import { ProjectSearchBar } from '../projects/ProjectSearchBar.tsx'
import projects from '../projects/Projects.module.css'
import { HomeFrame } from './HomeFrame.tsx'

/**
 * Satisfies the required handlers, so pressing or searching has no effect yet.
 */
const ignore = () => {}

/** What stands there until the projects do. */
export const ComingHome = () => (
  <HomeFrame page="projects" onSwitch={ignore}>
    <ProjectSearchBar title={t.organizer.projectsTitle} onSearch={ignore} />
    <div className={projects.page}>
      <div className={projects.floating}>
        <div className={projects.buttons}>
          <QuickRecordTarget onPress={ignore} />
          <NewProjectButton onPress={ignore} />
        </div>
      </div>
    </div>
  </HomeFrame>
)
