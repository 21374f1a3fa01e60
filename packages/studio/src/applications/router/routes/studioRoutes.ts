import { route, screen } from '../RouteEntry.ts'

export const studioRoutes = [
  route('/studio', {
    allowAnonymous: false,
    allowDeeplink: false,
    keeps: ['projectId'],
    builder: screen(
      async () => (await import('../../../experiences/studio/StudioContainer.tsx')).StudioContainer,
      [
        'AudioEngineService',
        'ErrorReportingService',
        'ExperimentationService',
        'PeakDataService',
        'PermissionService',
        'SnackBarService',
        'TrackingService',
        'TransportService',
        'WakelockService',
      ],
      ({ extra }) => ({ projectId: extra?.projectId ?? '' }),
    ),
  }),
]
