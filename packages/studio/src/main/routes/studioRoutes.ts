import { createElement } from 'react'
import { studioNeeds } from '../../screens/studio_session/studioNeeds.ts'
import { getNamed } from '../../services/Services.ts'
import { route } from './RouteEntry.ts'

export const studioRoutes = [
  route('/studio', {
    allowAnonymous: false,
    allowDeeplink: false,
    isNative: true,
    requires: ['projectId'],
    keeps: ['projectId'],
    leadsBackTo: '/home',
    async builder(get, { extra: { projectId } }) {
      const [{ prepareStudio, StudioContainer }, needs] = await Promise.all([
        import('../../screens/studio/StudioContainer.tsx'),
        getNamed(get, [...studioNeeds, 'PlaylistPlaybackService', 'StudioService']),
      ])
      await prepareStudio(needs, projectId)
      return createElement(StudioContainer, { ...needs, projectId })
    },
  }),
]
