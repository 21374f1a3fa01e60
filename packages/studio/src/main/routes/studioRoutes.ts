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
      // One after the other, or their scripts would all run at one go. They load at the same time as it is.
      const needs = await getNamed(get, [...studioNeeds, 'PlaylistPlaybackService', 'StudioService'])
      const { prepareStudio, StudioContainer } = await import('../../screens/studio/StudioContainer.tsx')
      await prepareStudio(needs, projectId)
      return createElement(StudioContainer, { ...needs, projectId })
    },
  }),
]
