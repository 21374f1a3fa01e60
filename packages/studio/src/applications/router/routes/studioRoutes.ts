/*
 * Declares the route to the studio, which loads its screen on demand and names the services that
 * screen is given.
 */
import { route, screen } from '../RouteEntry.ts'

/**
 * By the rules in `createRedirect`, '/studio' without a `projectId` in `extra` leads to the start
 * page, and so does '/dl/studio', even for somebody who is signed in.
 */
export const studioRoutes = [
  route('/studio', {
    allowAnonymous: false,
    allowDeeplink: false,
    requires: ['projectId'],
    keeps: ['projectId'],
    builder: screen(
      async () => (await import('../../../experiences/studio/StudioContainer.tsx')).StudioContainer,
      [
        'AudioEngineService',
        'CollaboratorService',
        'DecodeToBlobService',
        'DeviceService',
        'ErrorReportingService',
        'ExperimentationService',
        'ExportService',
        'FavouriteLoopsService',
        'FileImportService',
        'InviteService',
        'LoopOnboardingStateMachine',
        'LoopRecommendationService',
        'LoopSearchService',
        'PeakDataService',
        'PermissionService',
        'ProjectListService',
        'ShareService',
        'SnackBarService',
        'TimestretchService',
        'TrackingService',
        'TransportService',
        'WakelockService',
      ],
      ({ extra }) => extra,
    ),
  }),
]
