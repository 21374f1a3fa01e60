import { route } from '../RouteEntry.ts'
import { placeholder } from './placeholder.tsx'

/** Projects and the people behind them. */
export const organizerRoutes = [
  route('/home', { allowAnonymous: false, allowDeeplink: true, builder: placeholder }),
  route('/folder', {
    allowAnonymous: false,
    allowDeeplink: false,
    requires: ['folderId'],
    keeps: ['folderId'],
    builder: placeholder,
  }),
  route('/invites', { allowAnonymous: false, allowDeeplink: true, builder: placeholder }),
]
