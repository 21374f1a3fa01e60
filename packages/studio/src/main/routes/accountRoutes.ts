/*
 * Lists the routes for signing in and up, for launches by token, for the web view and for
 * switching to or from the native studio. `redirect` checks a route's flags and `requires` before
 * its builder runs, so a screen can take `extra` as its properties without looking for gaps.
 * Except for the start page, the code of a screen is imported only when its builder runs. Required
 * values that `keeps` leaves out, such as `loginToken`, are dropped by `keep` in `createRouter`
 * and so don't survive a reload.
 */
import { StartContainer } from '../../screens/account/start/StartContainer.tsx'
import { getNamed } from '../../services/Services.ts'
import { route, screen } from './RouteEntry.ts'

/** What every page on the way into an account needs. */
const entrance = [
  'AuthenticationService',
  'ErrorReportingService',
  'NavigationService',
  'SnackBarService',
] as const
/** What the small print below a sign-up needs. */
const footer = ['DeviceService', 'QuavellaWebService'] as const

/**
 * Only paths that begin with `/dl` count as links from elsewhere. `/dl/signup_email` ends at the
 * start page, while `/signup_email` opens if its `extra` has an `email`.
 */
const anybody = { allowAnonymous: true, allowDeeplink: false }
/**
 * `redirect` cuts off the `/dl` before it looks for the route, so `/dl/signup` and `/signup` show
 * the same screen.
 */
const anybodyByLink = { allowAnonymous: true, allowDeeplink: true }
/**
 * Without a session, `redirect` shows the start page and leaves the wanted place in
 * `placeAfterLogin`. If the service can't tell who is signed in, the visitor passes as a user.
 */
const users = { allowAnonymous: false, allowDeeplink: false }

/** The way in and out. */
export const accountRoutes = [
  route('/', {
    ...anybodyByLink,
    // In the app's first script: most people see it first.
    builder: screen(
      async () => StartContainer,
      ['AuthenticationService', 'ErrorReportingService', 'NavigationService'],
    ),
  }),
  route('/login', {
    ...anybodyByLink,
    builder: screen(
      async () => (await import('../../screens/account/login/LoginContainer.tsx')).LoginContainer,
      [...entrance, 'QuavellaWebService'],
    ),
  }),
  route('/signup', {
    ...anybodyByLink,
    builder: screen(
      async () => (await import('../../screens/account/signup/SignupContainer.tsx')).SignupContainer,
      [...entrance, ...footer, 'AuthClient'],
    ),
  }),
  route('/signup_email', {
    ...anybody,
    requires: ['email'],
    keeps: ['email'],
    builder: screen(
      async () =>
        (await import('../../screens/account/signup/SignupEmailContainer.tsx')).SignupEmailContainer,
      [...entrance, ...footer, 'UserClient'],
      ({ extra }) => extra,
    ),
  }),
  route('/signup_social', {
    ...anybody,
    requires: ['loginToken', 'title'],
    builder: screen(
      async () =>
        (await import('../../screens/account/signup/SignupSocialContainer.tsx')).SignupSocialContainer,
      [...entrance, ...footer, 'UserClient'],
      ({ extra }) => extra,
    ),
  }),
  route('/signup_social_merge', {
    ...anybody,
    requires: ['loginToken', 'birthDate', 'countryCode'],
    builder: screen(
      async () =>
        (await import('../../screens/account/signup/SignupSocialMergeContainer.tsx'))
          .SignupSocialMergeContainer,
      [...entrance, ...footer],
      ({ extra }) => extra,
    ),
  }),
  route('/launch', {
    ...anybodyByLink,
    // Its token signs in whoever has it.
    hidesQuery: true,
    // Not made with `screen`, which passes on no more than a component's properties: here a
    // function gets the services and the query, and makes the element itself.
    async builder(get, { query }) {
      const { launch } = await import('../../screens/account/launch/launch.tsx')
      // `as const` keeps the names as literals, so that the type of what `getNamed` returns can
      // tell which services are in it.
      const needs = ['AuthenticationService', 'NavigationService', 'Router', 'SnackBarService'] as const
      return launch(await getNamed(get, needs), query)
    },
  }),
  route('/quavella_web', {
    ...anybody,
    requires: ['path'],
    keeps: ['path', 'title'],
    builder: screen(
      async () => (await import('../../screens/web/QuavellaWebContainer.tsx')).QuavellaWebContainer,
      [
        'AppIconBadgeService',
        'AppSettings',
        'AuthenticationService',
        'ErrorReportingService',
        'PermissionService',
        'ProjectIdPersisterService',
        'QuavellaWebService',
        'ShareService',
        'StreamClient',
        'TrackingService',
        'UserService',
      ],
      ({ extra }) => extra,
    ),
  }),
  route('/native_opt_in', {
    ...users,
    builder: screen(
      async () =>
        (await import('../../screens/account/experience_switch/NativeOptInContainer.tsx'))
          .NativeOptInContainer,
      ['SnackBarService', 'StudioToggleService', 'TrackingService'],
    ),
  }),
  route('/native_leave', {
    ...users,
    builder: screen(
      async () =>
        (await import('../../screens/account/experience_switch/NativeLeaveContainer.tsx'))
          .NativeLeaveContainer,
      ['AppSettings', 'SnackBarService', 'StudioToggleService', 'TrackingService'],
    ),
  }),
  route('/native_welcome', {
    ...users,
    builder: screen(
      async () =>
        (await import('../../screens/account/experience_switch/NativeWelcomeContainer.tsx'))
          .NativeWelcomeContainer,
      ['AppSettings'],
    ),
  }),
]
