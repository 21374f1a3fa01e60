import type { Project } from '@quavella/qproject/project/Project'
import { t } from '../../../i18n/strings.ts'
import styles from './Studio.module.css'

const describe = ({ tempo: { bpm }, key }: Project) =>
  key ? t.studio.bpmInKey({ bpm, key: key.shortName }) : t.studio.bpm({ bpm })

export const StudioHeader = ({ project }: { project: Project }) => (
  <div className={styles.header}>
    <div className={styles.title}>{project.title}</div>
    <div className={styles.subtitle}>{describe(project)}</div>
  </div>
)
