import { Origins } from '@quavella/qapirequest/Origins'
import { ignored } from '@quavella/qutils/promises'
import type { TrackingService } from '../app/tracking/TrackingService.ts'
import { LocaleChangeObserver } from '../i18n/locale_activation.ts'
import { createContainer } from '../services/createContainer.ts'
import type { EntryServices } from '../services/rootServices.ts'
import { type GetService, getNamed, type Named } from '../services/Services.ts'
import { ensureNavigation } from '../ui/router/ensureNavigation.ts'
import type { Router } from '../ui/router/Router.ts'
import { isAtEntrance } from './first_picture/nextPage.ts'
import { followSession } from './followSession.tsx'
import { createRouter } from './routes/createRouter.ts'

/** What the root screen shows once the app has started. */
export type StartedApp = Named<'Router' | 'SnackBarMessenger'>

/** Begins from scratch each time, whatever has come of an earlier start. */
export async function startUp(entry: EntryServices): Promise<StartedApp> {
  await Promise.all([letPageDraw(), ensureNavigation(window)])
  const container = createContainer(entry, createRouter)
  const { get } = container
  try {
    await start(get, entry)
    followPage(await get('TrackingService'))
    loadBehindQuestions(get, await get('Router'))
    followSession(await getNamed(get, ['AuthenticatedClient', 'Router', 'SnackBarService']))
    return await getNamed(get, ['Router', 'SnackBarMessenger'])
  } catch (error) {
    // Another start makes services of its own: two sound engines, or two routers, would be in each other's way.
    container.dispose()
    throw error
  }
}

/** What the page shows by itself comes first, however quickly the scripts do. A page in the background draws nothing. */
const letPageDraw = () =>
  new Promise<void>((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve))
    setTimeout(resolve, 100)
  })

async function start(get: GetService, entry: EntryServices): Promise<void> {
  const client = await get('AuthenticatedClient')
  // A learning platform sends somebody else than the one who is signed in still, and nothing is done for that one.
  const isLaunch = /\/launch$/.test(location.pathname)
  if (!isLaunch && client.hasAuthenticatedCookie()) void ignored(loadForUser(get))
  const session = client.refreshCSRFToken()
  // Newcomers see their first page without it.
  const isNewcomer = !client.hasAuthenticatedCookie()
  await Promise.all([
    isNewcomer ? void ignored(session) : session,
    applySettings(get, entry),
    LocaleChangeObserver.start(),
  ])
  const dependencies = await getNamed(get, ['BugClient', 'Router', 'StudioService', 'StudioToggleService'])
  entry.ErrorReportingService.setupDependencies(dependencies)
  const { router } = dependencies
  const isSignedIn = !isLaunch && client.hasAuthenticatedCookie()
  const target = isSignedIn ? await (await get('NavigationService')).initialLoggedInRoute() : undefined
  const firstPage = isAtEntrance() && target ? router.start(target.location, target.extra) : router.start()
  // After the first page, since they may lead elsewhere. It does not wait for them.
  if (isSignedIn) {
    get('LoginLogoutHookService')
      .then((service) => service.onLogin())
      .catch(entry.ErrorReportingService.reportException)
  }
  await Promise.all([firstPage, get('AppIconBadgeService'), get('StudioTimeTracker'), get('TrackingService')])
  void get('PushNotificationService').then((service) => service.setup())
}

async function applySettings(get: GetService, entry: EntryServices): Promise<void> {
  const settings = await get('AppSettings')
  Origins.static = settings.staticOrigin
  Origins.storage = settings.storageOrigin
  entry.SentryService.dsn = settings.errorTrackingDsn ?? undefined
}

/** Begins with what takes long, while the service still looks for the session. */
async function loadForUser(get: GetService): Promise<void> {
  void ignored((await get('UserService')).currentUser())
  const { isNativeStudio } = await get('StudioToggleService')
  // The browser starts its sound beside the page for this question. For the engine, the page would stand still.
  if (isNativeStudio) void ignored(navigator.mediaDevices.enumerateDevices())
  await loadPieces()
  if (isNativeStudio) await get('AudioEngineService')
}

/**
 * All pages of users share most of this code. Each piece needs those before it, and would run at one go with all of
 * them that have not run yet. So the page draws and answers touches between them.
 */
async function loadPieces(): Promise<void> {
  await import('@quavella/qproject/project/Project')
  await import('@quavella/acp/AudioCreationPlatform')
  await import('../ui/modal/ModalHost.tsx')
  await import('@quavella/acp_platform/storage/KorvaneStorageManagerFactory')
  await import('../screens/organizer/home/HomeContainer.tsx')
}

/** Whoever has logged in and reads something before they get to their songs doesn't wait for these after that. */
function loadBehindQuestions(get: GetService, router: Router): void {
  router.subscribe(() => {
    const { path = '' } = router.read().at(-1)?.place ?? {}
    if (['/push_primer', '/native_welcome'].includes(path))
      void ignored(letPageDraw().then(() => loadForUser(get)))
  })
}

/** What it means for the app that the page comes to the front, or goes. */
function followPage(trackingService: TrackingService) {
  trackingService.logAppOpen()
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) trackingService.logFirebaseEvent('app_close')
    else trackingService.logAppOpen()
  })
}
