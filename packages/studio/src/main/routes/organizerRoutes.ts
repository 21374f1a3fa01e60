/*
 * Lists the routes for projects, folders and invites. The first two need the native studio and
 * share the services of a project list; invites open without it. `/home` wraps its screen in a
 * builder that also waits for the list.
 */
import { ignored } from '@quavella/qutils/promises'
import { route, screen } from './RouteEntry.ts'

/**
 * Passed on as properties to both the home and the folder screen, so a service added here reaches
 * both.
 */
const projectList = [
  'AudioEngineService',
  'AudioPlayerHandler',
  'DeviceService',
  'DiscussionService',
  'ErrorReportingService',
  'ExportService',
  'FoldersApi',
  'InviteService',
  'LoopOnboardingStateMachine',
  'PermissionService',
  'PlaylistPlaybackService',
  'Preferences',
  'ProjectApi',
  'ProjectListService',
  'SnackBarService',
  'SongContentService',
  'SongPictureService',
  'StorageManagerFactory',
  'TakeKeeper',
  'TrackingService',
] as const

/**
 * Only a builder so far: nothing is loaded until `/home` calls it.
 */
const home = screen(
  async () => (await import('../../screens/organizer/home/HomeContainer.tsx')).HomeContainer,
  [
    ...projectList,
    'AuthenticatedClient',
    'AuthenticationService',
    'StudioToggleService',
    'ThemeService',
    'UserService',
  ],
)

/** Projects and the people behind them. */
export const organizerRoutes = [
  route('/home', {
    allowAnonymous: false,
    allowDeeplink: true,
    isNative: true,
    // Whoever comes in sees their projects at once, and not a heading alone.
    async builder(get, place) {
      const awaitList = async () => {
        // The service answers while the code that takes it in still comes.
        const folders = (await get('FoldersApi')).getFolderSearchSkeleton1()
        // Nothing else listens to `folders` until the list service is there, and a request that
        // failed by then would count as an unhandled rejection. `awaitList` still gets the same
        // promise, with its failure.
        void ignored(folders)
        await (await get('ProjectListService')).awaitList(folders)
      }
      // Both run at the same time, so this takes as long as the slower one. If either fails, there
      // is no page.
      const [page] = await Promise.all([home(get, place), awaitList()])
      return page
    },
  }),
  route('/folder', {
    allowAnonymous: false,
    allowDeeplink: false,
    isNative: true,
    requires: ['folderId'],
    keeps: ['folderId'],
    leadsBackTo: '/home',
    builder: screen(
      async () => (await import('../../screens/organizer/projects/FolderContainer.tsx')).FolderContainer,
      projectList,
      ({ extra: { folderId } }) => ({ folderId }),
    ),
  }),
  route('/invites', {
    allowAnonymous: false,
    allowDeeplink: true,
    builder: screen(
      async () => (await import('../../screens/organizer/invites/InvitesContainer.tsx')).InvitesContainer,
      ['ErrorReportingService', 'InviteService', 'QuavellaWebService', 'SnackBarService', 'TrackingService'],
    ),
  }),
]
