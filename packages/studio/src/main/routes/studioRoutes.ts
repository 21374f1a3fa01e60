import { studioNeeds } from '../../screens/studio_session/studioNeeds.ts'
import { route, screen } from './RouteEntry.ts'

export const studioRoutes = [
  route('/studio', {
    allowAnonymous: false,
    allowDeeplink: false,
    requires: ['projectId'],
    keeps: ['projectId'],
    builder: screen(
      async () => (await import('../../screens/studio/StudioContainer.tsx')).StudioContainer,
      [...studioNeeds, 'StudioService'],
      ({ extra }) => extra,
    ),
  }),
]
