import type { Project } from '@quavella/qproject/project/Project'
import { t } from '../../../i18n/strings.ts'
import styles from './Studio.module.css'

/** What the studio shows of the song itself. */
export type SongTitle = Pick<Project, 'title' | 'bpm' | 'key'>

export const describeSong = ({ bpm, key }: SongTitle) =>
  key ? t.studio.bpmInKey({ bpm, key: key.shortName }) : t.studio.bpm({ bpm })

export const StudioHeader = ({ project }: { project: SongTitle }) => (
  <div className={styles.header}>
    <h1 className={styles.title} dir="auto">
      {project.title}
    </h1>
    <div className={styles.subtitle}>{describeSong(project)}</div>
  </div>
)
