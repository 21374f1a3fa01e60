import type { FolderSortMode } from '@quavella/qv_api_client/contract/projects'
import { useEffect, useRef, useState } from 'react'
import { t } from '../../../i18n/strings.ts'
import type { Invite } from '../../../song/collaboration/InviteService.ts'
import { PlaylistState } from '../../../song/playlist/PlaylistState.ts'
import { FoldersState } from '../../../song/projects/FoldersState.ts'
import { LoadIndicator } from '../../../ui/controls/LoadIndicator.tsx'
import { scrollTo } from '../../../ui/controls/scroll_utils.ts'
import { LoadFailed } from '../../../ui/pages/LoadFailed.tsx'
import { useRouter } from '../../../ui/router/useRouter.ts'
import { useSubState } from '../../../ui/store/useSubState.ts'
import { usePlayer } from '../../player/usePlayer.ts'
import { QuickRecordButton } from '../../quick_recording/QuickRecordButton.tsx'
import type { QuickRecordingNeeds } from '../../quick_recording/QuickRecordingSession.ts'
import { FolderRow } from './FolderRow.tsx'
import { ListPlayer, type ListPlayerNeeds } from './ListPlayer.tsx'
import { NewProjectButton } from './NewProjectButton.tsx'
import { type ProjectListActionNeeds, ProjectListActions } from './ProjectListActions.ts'
import { ProjectRow } from './ProjectRow.tsx'
import styles from './Projects.module.css'
import { ProjectsView } from './ProjectsView.tsx'
import { byLastUpdate, groupProjectsByAge, inOrderOf } from './projectOrder.ts'

export type ProjectListNeeds = ProjectListActionNeeds & ListPlayerNeeds & QuickRecordingNeeds

interface Props {
  services: ProjectListNeeds
  query: string | undefined
  /** None for the user's own folder, which also shows the others. */
  folderId?: number
  sortMode?: FolderSortMode
  /** The ids of the folder's projects in its order. */
  order?: readonly string[]
  /** Asks for that order anew. */
  onRefresh?: () => Promise<void>
}

/** That show in the list; a notification leads to all of them. */
const mostInvites = 5

/** Only these orders have to do with age. */
const hasAges = (mode: FolderSortMode | undefined) =>
  mode === undefined || mode === 'newest' || mode === 'oldest'

export function ProjectsContainer(props: Props) {
  const { services, query = '', folderId, sortMode, order = [], onRefresh } = props
  const { errorReportingService, inviteService, projectListService, snackBarService } = services
  const { push } = useRouter()
  const state = useSubState(FoldersState)
  const isPlayerVisible = useSubState(PlaylistState, ({ isFloatingPlayerVisible }) => isFloatingPlayerVisible)
  const [refreshes, setRefreshes] = useState(0)
  const [invites, setInvites] = useState<readonly Invite[]>([])
  const [failure, setFailure] = useState<unknown>()
  const list = useRef<HTMLDivElement>(null)

  async function refresh() {
    try {
      const [found] = await Promise.all([
        folderId === undefined ? inviteService.getInvites() : [],
        projectListService.refreshFolderSearchSkeletons(),
        onRefresh?.(),
      ])
      setInvites(found)
      setRefreshes((count) => count + 1)
    } catch (error) {
      setFailure(error)
      // Where there is no list yet, the page that stands for it tells.
      if (state.isLoaded) snackBarService.showSnackBarAndReportError(t.organizer.fetchProjectsError, error)
    }
  }
  useEffect(() => void refresh(), [])

  const all = state.getFolder(folderId)?.projects ?? []
  const ordered = folderId === undefined ? byLastUpdate(all) : inOrderOf(order, all)
  const player = usePlayer(services, state.isLoaded ? ordered.map(({ id }) => id) : undefined)
  const isShown = () => list.current?.checkVisibility() === true
  const actions = new ProjectListActions(services, { push, folderId, refresh, isShown })

  /** Whoever comes back from the new song finds it where the list begins. */
  async function create() {
    if ((await actions.create()) && list.current) await scrollTo(list.current, 0)
  }

  if (!state.isLoaded) {
    if (!failure) return <LoadIndicator />
    return <LoadFailed error={failure} errorReporting={errorReportingService} onRetry={refresh} />
  }
  const matches = (text: string) => text.toLowerCase().includes(query)
  const folders = folderId === undefined ? state.foldersExceptDefault.filter(({ name }) => matches(name)) : []
  const projects = ordered.filter(({ title }) => matches(title))
  const groups = hasAges(sortMode) ? groupProjectsByAge(projects) : [{ label: '', projects }]

  return (
    <div className={styles.page}>
      <ProjectsView
        ref={list}
        folders={folders.toReversed()}
        invites={invites.slice(0, mostInvites)}
        groups={groups.filter((group) => group.projects.length > 0)}
        onRefresh={refresh}
        onInvite={actions.answer}
        emptyTitle={query ? t.common.nothingFound : t.studio.startCreating}
        renderFolder={(folder) => (
          <FolderRow
            key={folder.id}
            folder={folder}
            onOpen={() => push('/folder', { folderId: folder.id })}
            onRename={() => actions.renameFolder(folder)}
          />
        )}
        renderProject={(project) => (
          <ProjectRow
            key={project.id}
            project={project}
            refreshes={refreshes}
            isPlaying={project.id === player.playingId}
            actions={actions}
            onTogglePlay={() => void player.togglePlay(project.id)}
            projectListService={projectListService}
          />
        )}
      />
      <div className={styles.floating} data-in-folder={folderId !== undefined || undefined}>
        <div className={styles.buttons} data-above-player={isPlayerVisible || undefined}>
          {folderId === undefined && (
            <QuickRecordButton services={services} onSaved={(id) => void actions.openStudio(id)} />
          )}
          <NewProjectButton onPress={create} />
        </div>
        <ListPlayer services={services} player={player} onOpenStudio={(id) => void actions.openStudio(id)} />
      </div>
    </div>
  )
}
