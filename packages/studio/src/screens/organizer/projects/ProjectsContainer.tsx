/*
 * Puts the session of one folder on the screen. The session holds the query, the folder and the
 * invites, `FoldersState` holds the projects, and `session.find` joins the two in each render for
 * `ProjectsView`. What the user does goes to the session, its actions or its playback, and changes
 * come back through the streams that are read here. Until the folders are loaded there is a load
 * indicator, or after a failure a page that offers to try again.
 */
import { useEffect, useRef, useState } from 'react'
import { t } from '../../../i18n/strings.ts'
import { PlaylistState } from '../../../song/playlist/PlaylistState.ts'
import { FoldersState } from '../../../song/projects/FoldersState.ts'
import { LoadIndicator } from '../../../ui/controls/LoadIndicator.tsx'
import { scrollTo } from '../../../ui/controls/scroll_utils.ts'
import { useRetry } from '../../../ui/loading/useRetry.ts'
import { LoadFailed } from '../../../ui/pages/LoadFailed.tsx'
import { useRouter } from '../../../ui/router/useRouter.ts'
import { useStream } from '../../../ui/store/useStream.ts'
import { useSubState } from '../../../ui/store/useSubState.ts'
import { QuickRecordButton } from '../../quick_recording/QuickRecordButton.tsx'
import { FolderRow } from './FolderRow.tsx'
import { ListPlayer } from './ListPlayer.tsx'
import { NewProjectButton } from './NewProjectButton.tsx'
import { type ProjectListNeeds, ProjectListSession } from './ProjectListSession.ts'
import { ProjectRow } from './ProjectRow.tsx'
import { ProjectSearchBar } from './ProjectSearchBar.tsx'
import styles from './Projects.module.css'
import { ProjectsView } from './ProjectsView.tsx'
import { sortModeOf } from './projectOrder.ts'

interface Props {
  services: ProjectListNeeds
  /** None for the user's own folder, which also shows the others. */
  folderId?: number
}

/** The projects of a folder, below the bar in which one searches them. */
export function ProjectsContainer({ services, folderId }: Props) {
  const { push, pop } = useRouter()
  const page = useRef<HTMLDivElement>(null)
  const view = useRef<HTMLDivElement>(null)
  // Made once per mount with the `folderId` of that moment, so another folder needs a container
  // that is mounted anew.
  const [session] = useState(() => {
    // Looked up at each call, as the page can be mounted and yet hidden. Where there is no page,
    // as when loading has failed, the answer is false.
    const isShown = () => page.current?.checkVisibility() === true
    return new ProjectListSession(services, { push, folderId, isShown })
  })
  // Connecting also loads the list for the first time. What it returns stops playback and
  // subscription, and serves as the cleanup of the effect.
  useEffect(() => session.connect(), [session])
  const { actions, playback } = session
  const state = useSubState(FoldersState)
  const list = useStream(session.list)
  const playingId = useStream(playback.playingId)
  const isPlayerVisible = useSubState(PlaylistState, ({ isFloatingPlayerVisible }) => isFloatingPlayerVisible)
  const isHome = folderId === undefined
  // Applies only with a list on the screen; before that, the failure page below does the retrying.
  // `load` keeps its failure to itself, while `refresh` would bring up a message at each failed
  // try.
  useRetry(state.isLoaded && list.failure, session.load)

  /** Whoever comes back from the new song finds it where the list begins. */
  async function create() {
    // The view is looked up after the wait, since it may have gone by then.
    if ((await actions.create()) && view.current) await scrollTo(view.current, 0)
  }

  function search(query?: string) {
    // Results begin at the top, wherever the list stood before. The bar is also there without a
    // view, hence the optional call.
    view.current?.scrollTo(0, 0)
    session.search(query)
  }

  // Comes first in both trees below, so React keeps it, and a search field that is open, when one
  // tree replaces the other. At home `list.folder` stays undefined, so there is no sort menu.
  const searchBar = (
    <ProjectSearchBar
      title={isHome ? t.organizer.projectsTitle : (state.getFolder(folderId)?.name ?? '')}
      onBack={isHome ? undefined : () => void pop()}
      onSearch={search}
      sortMode={list.folder && sortModeOf(list.folder)}
      onSortMode={(mode) => void session.sort(mode)}
    />
  )
  // Once the folders are loaded, a later failure leaves the list where it is.
  if (!state.isLoaded && list.failure) {
    return (
      <>
        {searchBar}
        <LoadFailed
          error={list.failure}
          errorReporting={services.errorReportingService}
          onRetry={session.refresh}
        />
      </>
    )
  }
  // The data attributes turn false into undefined because React would write false out as text, and
  // the attribute would be present all the same. `refreshes` goes to each row, which makes those
  // in view ask again after a successful load.
  return (
    <>
      {searchBar}
      <div ref={page} className={styles.page}>
        {state.isLoaded ? (
          <ProjectsView
            ref={view}
            {...session.find(state, list)}
            invites={list.invites}
            onRefresh={session.refresh}
            onInvite={actions.answer}
            isSearching={list.query !== ''}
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
                refreshes={list.refreshes}
                isPlaying={project.id === playingId}
                actions={actions}
                onTogglePlay={() => void playback.togglePlay(project.id)}
                projectListService={services.projectListService}
                pictures={services.songPictureService}
              />
            )}
          />
        ) : (
          <LoadIndicator />
        )}
        <div className={styles.floating} data-in-folder={!isHome || undefined}>
          <div className={styles.buttons} data-above-player={isPlayerVisible || undefined}>
            {isHome && (
              <QuickRecordButton services={services} onSaved={(id) => void actions.openStudio(id)} />
            )}
            <NewProjectButton onPress={create} />
          </div>
          <ListPlayer
            services={services}
            playback={playback}
            onOpenStudio={(id) => void actions.goToStudio(id)}
          />
        </div>
      </div>
    </>
  )
}
