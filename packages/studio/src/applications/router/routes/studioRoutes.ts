import { route, screen } from '../RouteEntry.ts'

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
        'DeviceService',
        'CollaboratorService',
        'DeviceService',
        'ErrorReportingService',
        'ExperimentationService',
        'FavouriteLoopsService',
        'LoopRecommendationService',
        'LoopSearchService',
        'FavouriteLoopsService',
        'InviteService',
        'LoopRecommendationService',
        'LoopSearchService',
        'PeakDataService',
        'PermissionService',
        'ProjectListService',
        'ShareService',
        'SnackBarService',
        'TrackingService',
        'TransportService',
        'ProjectListService',
        'WakelockService',
      ],
      ({ extra }) => extra,
    ),
  }),
]
