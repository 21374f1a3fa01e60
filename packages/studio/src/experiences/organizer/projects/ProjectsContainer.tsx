/*
 * Shows the projects of one folder, or of the user's own folder together with the other folders
 * and the invites, and carries out what is done to them. Lists come from FoldersState, narrowed by
 * the query, then ordered and grouped for ProjectsView. Changes go to the services first, and
 * refresh then fetches the lists again, so the page doesn't edit its own copy. Creating a project,
 * accepting an invite and opening a row all end in openStudio. Questions to the user are modals
 * whose answers come back as promises or callbacks.
 */
import type { FolderSortMode } from '@quavella/qv_api_client/contract/projects'
import { useEffect, useState } from 'react'
import type { Named } from '../../../applications/container/Services.ts'
import type { Invite } from '../../../creator/collaboration/InviteService.ts'
import {
  type FolderSearchSkeleton,
  FoldersState,
  type ProjectSearchSkeleton,
} from '../../../creator/projects/FoldersState.ts'
import { t } from '../../../i18n/strings.ts'
import { Button } from '../../../mechanisms/controls/Button.tsx'
import { LoadIndicator } from '../../../mechanisms/controls/LoadIndicator.tsx'
import { CtaDialog, DynamicSizeSheet } from '../../../mechanisms/modal/Modal.ts'
import { showModal } from '../../../mechanisms/modal/showModal.ts'
import { useRouter } from '../../../mechanisms/router/useRouter.ts'
import { useStore, useSubState } from '../../../mechanisms/store/useSubState.ts'
import { isNewcomer } from '../../loop_onboarding/isNewcomer.ts'
import { FolderRow } from '../folders/FolderRow.tsx'
import { renameFolder, renameProject } from '../folders/namePrompts.tsx'
import { InviteAction } from '../invites/InviteAction.tsx'
import { NewProjectButton } from './NewProjectButton.tsx'
import { ProjectRow } from './ProjectRow.tsx'
import styles from './Projects.module.css'
import { ProjectsView } from './ProjectsView.tsx'
import { byLastUpdate, groupProjectsByAge, inOrderOf } from './projectOrder.ts'

export type ProjectListNeeds = Named<
  | 'DeviceService'
  | 'DiscussionService'
  | 'ErrorReportingService'
  | 'FoldersApi'
  | 'InviteService'
  | 'LoopOnboardingStateMachine'
  | 'ProjectListService'
  | 'SnackBarService'
  | 'TrackingService'
>

interface Props {
  services: ProjectListNeeds
  query: string | undefined
  /** None for the user's own folder, which also shows the others. */
  folderId?: number
  sortMode?: FolderSortMode
  /** The ids of the folder's projects in its order. */
  order?: readonly string[]
}

/** That show in the list; a notification leads to all of them. */
const mostInvites = 5

/** Only these orders have to do with age. */
const hasAges = (mode: FolderSortMode | undefined) =>
  mode === undefined || mode === 'newest' || mode === 'oldest'

export function ProjectsContainer({ services, query = '', folderId, sortMode, order = [] }: Props) {
  const { deviceService, foldersApi, inviteService, projectListService, snackBarService, trackingService } =
    services
  const { push } = useRouter()
  const store = useStore()
  const state = useSubState(FoldersState)
  // Part of the key of each project row: a higher count mounts the rows anew, so that they don't
  // keep details from before the refresh.
  const [refreshes, setRefreshes] = useState(0)
  const [invites, setInvites] = useState<readonly Invite[]>([])
  const { isTablet } = deviceService

  async function refresh() {
    try {
      // Both must succeed before anything is set. If one fails, the invites and rows stay as they
      // are and a message is shown.
      const [found] = await Promise.all([
        folderId === undefined ? inviteService.getInvites() : [],
        projectListService.refreshFolderSearchSkeletons(),
      ])
      setInvites(found)
      // Counts from the latest value, as the refresh that the effect started still belongs to the
      // first render.
      setRefreshes((count) => count + 1)
    } catch (error) {
      snackBarService.showSnackBarAndReportError(t.organizer.fetchProjectsError, error)
    }
  }
  useEffect(() => void refresh(), [])

  async function openStudio(projectId: string) {
    await push('/studio', { projectId })
    await refresh()
  }

  async function createProject() {
    // Has to come before the project is created: a newcomer has no projects, so afterwards the
    // answer could be no for the very person it is meant for.
    services.loopOnboardingStateMachine.registerProjectCreated(isNewcomer(store.rootStateStream.value))
    const id = await projectListService.createProject()
    // A project is created first and then moved, so a failed move leaves it outside this folder
    // and the studio doesn't open.
    if (folderId !== undefined) await foldersApi.moveProject1(id, String(folderId))
    trackingService.logEvent('New project')
    await openStudio(id)
  }

  async function accept({ id, project }: Invite) {
    try {
      await inviteService.acceptInvite(id)
    } catch (error) {
      // Returns here, so that an invite that was not accepted is neither logged nor opened.
      return snackBarService.showSnackBarAndReportError(t.collaborator.failedToAcceptInvite, error)
    }
    trackingService.logEvent('Invite', { action: 'Accepted' })
    await openStudio(project.id)
  }

  async function decline({ id }: Invite) {
    try {
      await inviteService.declineInvite(id)
    } catch (error) {
      return snackBarService.showSnackBarAndReportError(t.collaborator.failedToDeclineInvite, error)
    }
    trackingService.logEvent('Invite', { action: 'Rejected' })
    await refresh()
  }

  /** Asks first if there is something in the project that the studio doesn't show. */
  async function openProject({ id }: ProjectSearchSkeleton) {
    // The dialog appears only if there are discussions. Closing it without an answer gives
    // undefined, which counts as going back.
    if ((await hasDiscussions(id)) && !(await askAboutDiscussions())) return
    await openStudio(id)
  }

  // A failure is reported but counts as no discussions, so that it doesn't keep anybody from
  // opening the project.
  async function hasDiscussions(projectId: string): Promise<boolean> {
    try {
      // The await is needed: without it a rejected promise would leave the function past the
      // catch.
      return await services.discussionService.projectHasRegionDiscussions(projectId)
    } catch (error) {
      services.errorReportingService.reportException(error)
      return false
    }
  }

  const actions = {
    open: openProject,
    togglePlay: () => void snackBarService.showSnackBar(t.studio.featureNotAvailable),
    export: () => void snackBarService.showSnackBar(t.studio.featureNotAvailable),
    // Gets the present title to start from. The list is fetched again only after the new name has
    // been stored.
    rename: ({ id, title }: ProjectSearchSkeleton) =>
      void renameProject(title, isTablet, async (name) => {
        await projectListService.renameProject(id, name)
        await refresh()
      }),
    delete: ({ id, title }: ProjectSearchSkeleton) =>
      void confirmDelete(title, async () => {
        await projectListService.deleteProject(id)
        await refresh()
      }),
  }

  // Stands below the hooks, which React needs in the same order on each render.
  if (!state.isLoaded) return <LoadIndicator />
  const matches = (text: string) => text.toLowerCase().includes(query)
  // Only the user's own folder lists other folders. Without a query all of them match, as every
  // text includes the empty one.
  const folders = folderId === undefined ? state.foldersExceptDefault.filter(({ name }) => matches(name)) : []
  // A folder that is not found gives an empty list.
  const projects = (state.getFolder(folderId)?.projects ?? []).filter(({ title }) => matches(title))
  // The own folder goes by the latest update, another one by the order it was given.
  const ordered = folderId === undefined ? byLastUpdate(projects) : inOrderOf(order, projects)
  // An order that has nothing to do with age makes one group without a label, so no heading is
  // shown. That group exists even with no projects in it, which is why empty groups are dropped
  // below: ProjectsView takes any group as content.
  const groups = hasAges(sortMode) ? groupProjectsByAge(ordered) : [{ label: '', projects: ordered }]

  const renderFolder = ({ id, name, ...rest }: FolderSearchSkeleton) => (
    <FolderRow
      key={id}
      folder={{ id, name, ...rest }}
      onOpen={() => push('/folder', { folderId: id })}
      onRename={() =>
        void renameFolder(name, isTablet, async (next) => {
          await foldersApi.updateFolder1(id, { name: next })
          await refresh()
        })
      }
    />
  )

  return (
    <div className={styles.page}>
      <ProjectsView
        folders={folders.toReversed()}
        invites={invites.slice(0, mostInvites)}
        onInvite={(invite) => void askAboutInvite(invite, accept, decline)}
        groups={groups.filter((group) => group.projects.length > 0)}
        onRefresh={refresh}
        emptyTitle={query ? t.organizer.searchForProjects : t.studio.startCreating}
        renderFolder={renderFolder}
        renderProject={(project) => (
          <ProjectRow
            key={`${project.id} ${refreshes}`}
            project={project}
            isPlaying={false}
            actions={actions}
            projectListService={projectListService}
          />
        )}
      />
      <div className={styles.floating}>
        <NewProjectButton onPress={createProject} />
      </div>
    </div>
  )
}

/**
 * Resolves to true only for going on to the project.
 */
const askAboutDiscussions = (): Promise<boolean | undefined> =>
  showModal(
    new CtaDialog<boolean>({
      title: t.organizer.projectHasComments,
      content: () => t.organizer.projectCommentsWarning,
      actions: (close) => (
        <>
          <Button onPress={() => close(false)}>{t.organizer.goBack}</Button>
          <Button primary onPress={() => close(true)}>
            {t.organizer.goToProject}
          </Button>
        </>
      ),
    }),
  )

type Answer = (invite: Invite) => Promise<unknown>

const askAboutInvite = (invite: Invite, accept: Answer, decline: Answer): Promise<void> =>
  showModal(
    new DynamicSizeSheet<void>((close) => {
      // Closes the sheet first, so that it isn't in the way when accepting leads to the studio.
      // Nobody waits for the answer here: accept and decline show their own failures.
      const closeAnd = (answer: Answer) => () => {
        close()
        void answer(invite)
      }
      return (
        <InviteAction
          invite={invite}
          onAccept={closeAnd(accept)}
          onDecline={closeAnd(decline)}
          onClose={close}
        />
      )
    }),
  )

/** Closes also when it fails: the failure is told elsewhere. */
const confirmDelete = (title: string, onConfirm: () => Promise<void>): Promise<void> =>
  showModal(
    new CtaDialog({
      title: t.organizer.deleteProject,
      content: () => t.organizer.deleteProjectConfirm({ title }),
      actions: (close) => (
        <>
          <Button onPress={() => close()}>{t.organizer.cancel}</Button>
          <Button primary onPress={() => onConfirm().finally(close)}>
            {t.organizer.ok}
          </Button>
        </>
      ),
    }),
  )
