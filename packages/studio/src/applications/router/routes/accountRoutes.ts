import { route } from '../RouteEntry.ts'
import { placeholder } from './placeholder.tsx'

/** The way in and out. */
export const accountRoutes = [
  route('/', { allowAnonymous: true, allowDeeplink: true, builder: placeholder }),
  route('/login', { allowAnonymous: true, allowDeeplink: true, builder: placeholder }),
  route('/signup', { allowAnonymous: true, allowDeeplink: true, builder: placeholder }),
  route('/signup_email', {
    allowAnonymous: true,
    allowDeeplink: false,
    requires: ['email'],
    keeps: ['email'],
    builder: placeholder,
  }),
  route('/signup_social', {
    allowAnonymous: true,
    allowDeeplink: false,
    requires: ['loginToken', 'title'],
    builder: placeholder,
  }),
  route('/signup_social_merge', {
    allowAnonymous: true,
    allowDeeplink: false,
    requires: ['loginToken', 'birthDate', 'countryCode'],
    builder: placeholder,
  }),
  route('/launch', { allowAnonymous: true, allowDeeplink: true, builder: placeholder }),
  route('/quavella_web', {
    allowAnonymous: true,
    allowDeeplink: false,
    requires: ['path'],
    keeps: ['path', 'title'],
    builder: placeholder,
  }),
  route('/native_opt_in', { allowAnonymous: false, allowDeeplink: false, builder: placeholder }),
  route('/native_leave', { allowAnonymous: false, allowDeeplink: false, builder: placeholder }),
  route('/native_welcome', { allowAnonymous: false, allowDeeplink: false, builder: placeholder }),
]
