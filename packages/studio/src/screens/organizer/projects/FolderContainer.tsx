import type { FolderSortMode } from '@quavella/qv_api_client/contract/projects'
import type { FolderDto } from '@quavella/qv_api_client/projects/FoldersApi'
import { useState } from 'react'
import { FoldersState } from '../../../song/projects/FoldersState.ts'
import { tellFailure } from '../../../ui/error_reporting/tellFailure.ts'
import { useRouter } from '../../../ui/router/useRouter.ts'
import { StoreContext, useSubState } from '../../../ui/store/useSubState.ts'
import styles from './Folder.module.css'
import { ProjectSearchBar } from './ProjectSearchBar.tsx'
import { type ProjectListNeeds, ProjectsContainer } from './ProjectsContainer.tsx'

type Props = ProjectListNeeds & { folderId: number }

const known: readonly unknown[] = ['newest', 'oldest', 'title', 'created', 'user'] satisfies FolderSortMode[]
const sortModeOf = ({ sortMode }: FolderDto) =>
  known.includes(sortMode) ? (sortMode as FolderSortMode) : 'newest'

export function FolderContainer({ folderId, ...services }: Props) {
  return (
    <StoreContext value={services.audioEngineService.store}>
      <Folder folderId={folderId} services={services} />
    </StoreContext>
  )
}

/** One folder in its own order, which the user can change. */
function Folder({ folderId, services }: { folderId: number; services: ProjectListNeeds }) {
  const { foldersApi, projectListService, snackBarService } = services
  const { pop } = useRouter()
  const name = useSubState(FoldersState, (folders) => folders.getFolder(folderId)?.name ?? '')
  const [query, setQuery] = useState<string>()
  const [folder, setFolder] = useState<FolderDto>()

  const changeOrder = (sortMode: FolderSortMode) =>
    tellFailure(snackBarService, async () => {
      setFolder(await foldersApi.updateFolder1(folderId, { sortMode }))
      await projectListService.refreshFolderSearchSkeletons()
    })

  return (
    <div className={styles.page}>
      <ProjectSearchBar
        title={name}
        onBack={() => void pop()}
        onSearch={setQuery}
        sortMode={folder && sortModeOf(folder)}
        onSortMode={(mode) => void changeOrder(mode)}
      />
      <ProjectsContainer
        services={services}
        query={query}
        folderId={folderId}
        sortMode={folder ? sortModeOf(folder) : 'newest'}
        order={folder?.projectIds ?? []}
        onRefresh={async () => setFolder(await foldersApi.getFolder1(folderId))}
      />
    </div>
  )
}
