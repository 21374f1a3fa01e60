import { route } from '../RouteEntry.ts'
import { placeholder } from './placeholder.tsx'

export const studioRoutes = [
  route('/studio', {
    allowAnonymous: false,
    allowDeeplink: false,
    keeps: ['projectId'],
    builder: placeholder,
  }),
]
