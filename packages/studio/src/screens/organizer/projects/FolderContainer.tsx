import { StoreContext } from '../../../ui/store/useSubState.ts'
import styles from './Folder.module.css'
import type { ProjectListNeeds } from './ProjectListSession.ts'
import { ProjectsContainer } from './ProjectsContainer.tsx'

/** One folder in its own order, which the user can change. */
export const FolderContainer = ({ folderId, ...services }: ProjectListNeeds & { folderId: number }) => (
  <StoreContext value={services.audioEngineService.store}>
    <main className={styles.page}>
      <ProjectsContainer services={services} folderId={folderId} />
    </main>
  </StoreContext>
)
