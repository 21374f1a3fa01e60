import { route, screen } from '../RouteEntry.ts'
import { placeholder } from './placeholder.tsx'

/** What the app itself has to say. */
export const appRoutes = [
  route('/push_primer', { allowAnonymous: true, allowDeeplink: true, builder: placeholder }),
  route('/app_update', { allowAnonymous: true, allowDeeplink: true, builder: placeholder }),
  route('/unexpected_error', {
    allowAnonymous: true,
    allowDeeplink: true,
    requires: ['error'],
    builder: placeholder,
  }),
  route('/external_web_view', {
    allowAnonymous: false,
    allowDeeplink: false,
    requires: ['page'],
    keeps: ['page'],
    builder: placeholder,
  }),
  // Written out in full, so that the build can leave the demo out.
  ...(import.meta.env.DEV
    ? [
        route('/tamaro_demo', {
          allowAnonymous: true,
          allowDeeplink: true,
          builder: screen(async () => (await import('../../../mechanisms/themes/TamaroDemo.tsx')).TamaroDemo),
        }),
      ]
    : []),
]
