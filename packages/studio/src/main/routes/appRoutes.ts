/*
 * Lists the routes for what the app says on its own behalf, such as a failure or a needed update,
 * and for a demo. Builders are written out where a screen takes more than services under their own
 * names. `UnexpectedError` is imported at the top, so its code needn't be fetched once something
 * has failed.
 */
import { createElement } from 'react'
import { UnexpectedError } from '../../ui/pages/UnexpectedError.tsx'
import { route, screen } from './RouteEntry.ts'

/** What the app itself has to say. */
export const appRoutes = [
  route('/push_primer', {
    allowAnonymous: true,
    allowDeeplink: true,
    async builder(get) {
      const trackingService = await get('TrackingService')
      // Logged while the route is built and not in the component, so rendering it again doesn't
      // count as another dialog.
      trackingService.logEvent('Notification Dialog', { action: 'shown' })
      const { PushPrimerContainer } = await import(
        '../../screens/account/push_primer/PushPrimerContainer.tsx'
      )
      return createElement(PushPrimerContainer, {
        trackingService,
        navigationService: await get('NavigationService'),
        pushNotificationService: await get('PushNotificationService'),
      })
    },
  }),
  route('/app_update', {
    allowAnonymous: true,
    allowDeeplink: true,
    builder: screen(async () => (await import('../../ui/pages/AppUpdate.tsx')).AppUpdate),
  }),
  route('/unexpected_error', {
    allowAnonymous: true,
    allowDeeplink: true,
    requires: ['error'],
    // `requires` makes sure that `extra` holds an `error` here. It isn't in `keeps`, so it is not
    // there after a reload.
    async builder(get, { extra: { error } }) {
      const errorReporting = await get('ErrorReportingService')
      // The project's id is read once, as it is when the page is built.
      return createElement(UnexpectedError, {
        error,
        errorReporting,
        projectId: errorReporting.openProjectId,
      })
    },
  }),
  route('/external_web_view', {
    allowAnonymous: false,
    allowDeeplink: false,
    requires: ['page'],
    keeps: ['page'],
    // Only the key `page` travels with the place and is kept. The address is looked up in the
    // settings each time the page is built.
    async builder(get, { extra: { page } }) {
      const { surveys } = await get('AppSettings')
      const { ExternalWebView } = await import('../../ui/pages/ExternalWebView.tsx')
      return createElement(ExternalWebView, { page, address: surveys[page] })
    },
  }),
  route('/tamaro_demo', {
    allowAnonymous: true,
    allowDeeplink: true,
    builder: screen(async () => (await import('../../screens/demo/TamaroDemo.tsx')).TamaroDemo),
  }),
]
